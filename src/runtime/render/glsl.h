#pragma once

// The programs that run on the graphics card. What they share comes first; SURFACE and VERTEX stand for the lines of a
// content shader.

namespace rt::glsl {

constexpr const char* kFrame = R"(#version 330 core
layout(std140) uniform Frame {
  mat4 u_camera, u_sunCamera;
  vec4 u_eye;      // w: seconds of the game's clock
  vec4 u_ambient;
  vec4 u_toSun;    // w: how dark shadows are
  vec4 u_limits;   // number of lights, the brightest sum of them
  vec4 u_lights[16], u_lightColors[16];
};
)";

constexpr const char* kVertex = R"(
layout(location = 0) in vec3 a_position;
layout(location = 1) in vec4 a_normal;  // w: glow
layout(location = 2) in vec2 a_uv;
layout(location = 3) in vec4 a_color;
layout(location = 4) in vec4 i_row0;
layout(location = 5) in vec4 i_row1;
layout(location = 6) in vec4 i_row2;
layout(location = 7) in vec4 i_color;
layout(location = 8) in vec4 i_highlight;
layout(location = 9) in vec4 i_uv;
layout(location = 10) in vec4 i_own0;
layout(location = 11) in vec4 i_own1;
out vec3 v_world, v_normal;
out vec2 v_uv;
out vec4 v_color, v_highlight, v_own0, v_own1;
out float v_glow;

void main() {
  vec3 local = a_position, origin = vec3(i_row0.w, i_row1.w, i_row2.w);
  vec4 p = vec4(a_position, 1);
  vec3 position = vec3(dot(i_row0, p), dot(i_row1, p), dot(i_row2, p));
  // Right also where the scale is uneven.
  vec3 normal = vec3(dot(cross(i_row1.xyz, i_row2.xyz), a_normal.xyz), dot(cross(i_row2.xyz, i_row0.xyz), a_normal.xyz),
                     dot(cross(i_row0.xyz, i_row1.xyz), a_normal.xyz));
  float time = u_eye.w;
  vec4 own0 = i_own0, own1 = i_own1;
  VERTEX
  v_world = position;
  v_normal = normal;
  v_uv = i_uv.xy + a_uv * i_uv.zw;
  v_color = a_color * i_color;
  v_highlight = i_highlight;
  v_glow = a_normal.w;
  v_own0 = own0, v_own1 = own1;
  gl_Position = u_camera * vec4(position, 1);
}
)";

constexpr const char* kSurface = R"(
in vec3 v_world, v_normal;
in vec2 v_uv;
in vec4 v_color, v_highlight, v_own0, v_own1;
in float v_glow;
uniform sampler2D u_texture;
uniform sampler2DShadow u_shadows;
layout(location = 0) out vec4 o_color;

float Sunlit(vec3 world, vec3 normal) {
  if (u_toSun.w == 0) return 1.0;
  vec3 p = (u_sunCamera * vec4(world + normal * 0.04, 1)).xyz * 0.5 + 0.5;
  if (any(lessThan(p, vec3(0))) || any(greaterThan(p, vec3(1)))) return 1.0;
  float sum = 0;
  vec2 texel = 1.2 / vec2(textureSize(u_shadows, 0));
  for (int x = -1; x <= 1; ++x)
    for (int y = -1; y <= 1; ++y) sum += texture(u_shadows, vec3(p.xy + vec2(x, y) * texel, p.z - 0.0004));
  return sum / 9;
}

vec3 Light(vec3 world, vec3 normal) {
  float sunlit = 1 - u_toSun.w * (1 - Sunlit(world, normal));
  // The sky is above: what looks up gets more of it, and so do edges seen from the side.
  float edge = 1 - abs(dot(normal, normalize(u_eye.xyz - world)));
  vec3 sum = u_ambient.rgb * (mix(0.55, 1.1, normal.y * 0.5 + 0.5) + 0.35 * edge * edge * edge) * mix(0.6, 1.0, sunlit);
  for (int i = 0; i < int(u_limits.x); ++i) {
    vec3 to = u_lights[i].xyz - world;
    float fade = clamp(1 - dot(to, to) * u_lights[i].w, 0, 1);
    float facing = max((dot(normal, normalize(to)) + 0.2) / 1.2, 0);
    sum += u_lightColors[i].rgb * fade * fade * facing * (u_lights[i].w == 0 ? sunlit : 1.0);
  }
  float most = max(max(sum.r, sum.g), max(sum.b, 0.0001));
  return sum * min(1, u_limits.y / most);
}

void main() {
  vec4 color = v_color * texture(u_texture, v_uv);
  vec2 uv = v_uv;
  vec3 world = v_world, normal = normalize(gl_FrontFacing ? v_normal : -v_normal);
  float glow = v_glow, time = u_eye.w;
  vec4 own0 = v_own0, own1 = v_own1;
  SURFACE
#ifdef LIT
  vec3 full = pow(color.rgb, vec3(2.2));
  color.rgb = pow(mix(full * Light(world, normal), full * 1.15, glow), vec3(1 / 2.2));
#endif
  o_color = vec4(color.rgb + v_highlight.rgb, color.a);
}
)";

constexpr const char* kShadowVertex = R"(
layout(location = 0) in vec3 a_position;
layout(location = 4) in vec4 i_row0;
layout(location = 5) in vec4 i_row1;
layout(location = 6) in vec4 i_row2;
void main() {
  vec4 p = vec4(a_position, 1);
  gl_Position = u_sunCamera * vec4(dot(i_row0, p), dot(i_row1, p), dot(i_row2, p), 1);
  gl_Position.z = max(gl_Position.z, -1);  // what stands behind the sun still throws its shadow
}
)";
constexpr const char* kNothing = "void main() {}\n";

// Effects run over the whole picture.
constexpr const char* kFullPicture = R"(#version 330 core
out vec2 v_uv;
void main() {
  v_uv = vec2(gl_VertexID == 1 ? 2 : 0, gl_VertexID == 2 ? 2 : 0);
  gl_Position = vec4(v_uv * 2 - 1, 0, 1);
}
)";

constexpr const char* kBright = R"(#version 330 core
in vec2 v_uv;
uniform sampler2D u_picture;
uniform float u_threshold;
out vec4 o_color;
void main() {
  vec2 texel = 1.0 / vec2(textureSize(u_picture, 0));
  vec3 sum = vec3(0);
  for (int x = -1; x <= 1; x += 2)
    for (int y = -1; y <= 1; y += 2) {
      vec3 c = texture(u_picture, v_uv + vec2(x, y) * texel).rgb;
      float most = max(c.r, max(c.g, c.b));
      sum += c * clamp((most - u_threshold) / max(1 - u_threshold, 0.01), 0, 1);
    }
  o_color = vec4(sum / 4, 1);
}
)";

constexpr const char* kBlur = R"(#version 330 core
in vec2 v_uv;
uniform sampler2D u_picture;
uniform vec2 u_step;
out vec4 o_color;
void main() {
  const float weights[5] = float[](0.204, 0.180, 0.124, 0.066, 0.028);
  vec3 sum = texture(u_picture, v_uv).rgb * weights[0];
  for (int i = 1; i < 5; ++i)
    sum += (texture(u_picture, v_uv + u_step * i).rgb + texture(u_picture, v_uv - u_step * i).rgb) * weights[i];
  o_color = vec4(sum, 1);
}
)";

constexpr const char* kFinish = R"(#version 330 core
in vec2 v_uv;
uniform sampler2D u_picture, u_depth, u_shine;
uniform float u_outline;  // pixels
uniform vec2 u_range;     // near, far
uniform float u_bloom;
uniform vec4 u_grading;   // saturation, contrast, exposure, vignette
uniform vec3 u_tint;
out vec4 o_color;
void main() {
  vec4 source = texture(u_picture, v_uv);
  vec3 c = source.rgb;
  if (u_outline > 0) {
    // Along a flat surface the depth changes evenly: where it doesn't, one thing ends in front of another.
    vec2 texel = u_outline / vec2(textureSize(u_depth, 0));
    float d = texture(u_depth, v_uv).r, distance = u_range.x * u_range.y / (u_range.y - d * (u_range.y - u_range.x));
    float bend = abs(texture(u_depth, v_uv + vec2(texel.x, 0)).r + texture(u_depth, v_uv - vec2(texel.x, 0)).r - 2 * d) +
                 abs(texture(u_depth, v_uv + vec2(0, texel.y)).r + texture(u_depth, v_uv - vec2(0, texel.y)).r - 2 * d);
    float jump = bend * distance * distance * (u_range.y - u_range.x) / (u_range.x * u_range.y);
    c *= 1 - 0.55 * smoothstep(0.12, 0.5, jump);
  }
  c += texture(u_shine, v_uv).rgb * u_bloom;
  c *= u_grading.z * u_tint;
  c = mix(vec3(dot(c, vec3(0.299, 0.587, 0.114))), c, u_grading.x);
  c = (c - 0.5) * u_grading.y + 0.5;
  vec2 corner = v_uv - 0.5;
  c *= 1 - u_grading.w * smoothstep(0.15, 0.6, dot(corner, corner) * 1.4);
  o_color = vec4(c, source.a);
}
)";

}  // namespace rt::glsl
