#pragma once

// GLSL source of the programs. VERTEX and SURFACE are replaced with the lines of an rt::Shader.

namespace rt::glsl {

// Stands in front of the next three: View::Frame as a uniform block, and the light of one lamp.
constexpr const char* kSceneShaderStart = R"(#version 330 core
layout(std140) uniform Frame {
  mat4 u_camera, u_sunCamera;
  vec3 eye;        float time;
  vec3 u_ambient;  float u_brightest;
  vec3 u_toSun;    float u_shadow;
  vec3 u_sunlight; float u_shadowPixel;
  vec4 u_lights[16], u_lightColors[16];
  vec4 u_lampArea;
  int u_lightCount;
  float u_outline;
};

vec3 Lamp(int number, vec3 to, vec3 normal) {
  float near = max(1 - sqrt(dot(to, to) * u_lights[number].w), 0);
  return u_lightColors[number].rgb * near * near * max(dot(normal, normalize(to)) * 0.7 + 0.3, 0);
}
)";

// Draws the lamp map, which only lowQuality uses: the light of all lamps on the ground, seen from above. Reading it
// costs less than computing a single lamp.
constexpr const char* kLampMap = R"(
in vec2 uv;
out vec4 o_color;
void main() {
  vec2 place = u_lampArea.xy + uv / u_lampArea.zw;
  vec3 sum = vec3(0);
  for (int i = 0; i < u_lightCount; ++i) {
    vec3 to = u_lights[i].xyz - vec3(place.x, 0, place.y);
    if (u_lights[i].w > 0) to.y = min(1.3, 0.25 * inversesqrt(u_lights[i].w));
    sum += Lamp(i, to, vec3(0, 1, 0));
  }
  o_color = vec4(sqrt(sum / 4), 1);  // sqrt: dark values then get finer steps of a byte
}
)";

constexpr const char* kVertexShader = R"(
layout(location = 0) in vec3 local;
layout(location = 1) in vec4 a_normal;  // w: glow
layout(location = 2) in vec2 a_uv;
layout(location = 3) in vec4 a_color;
layout(location = 4) in vec3 a_outwards;
layout(location = 5) in mat3x4 i_rows;
layout(location = 8) in vec4 i_color;
layout(location = 9) in vec4 i_highlight;
layout(location = 10) in vec4 i_uv;
layout(location = 11) in vec4 i_own0;
layout(location = 12) in vec4 i_own1;
out vec3 world, v_normal;
out vec2 uv;
out vec4 v_color;
out float v_glow;
flat out vec4 v_highlight, own0, own1;

// Also correct for uneven and mirroring scales.
vec3 NormalInWorld(mat4x3 m, vec3 normal) {
  vec3 turned = mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1])) * normal;
  return turned * sign(dot(cross(m[0], m[1]), m[2])) / max(length(turned), 1e-20);
}

void main() {
  mat4x3 place = transpose(i_rows);
  vec3 position = place * vec4(local, 1);
  own0 = i_own0;
  own1 = i_own1;
  VERTEX
  world = position;
  v_normal = NormalInWorld(place, a_normal.xyz);
  uv = i_uv.xy + a_uv * i_uv.zw;
  v_color = a_color * i_color;
  v_highlight = i_highlight;
  v_glow = a_normal.w;
#ifdef OUTLINE
  // A little farther from the eye, or outlines would also show where two things merely touch.
  float width = u_outline * (u_camera * vec4(position, 1)).w;
  position += (NormalInWorld(place, a_outwards) + normalize(position - eye) * 3) * length(a_outwards) * width;
#endif
#ifdef SHADOW
  gl_Position = u_sunCamera * vec4(position, 1);
  gl_Position.z = max(gl_Position.z, -1);  // things behind the shadow map's near plane cast shadows, too
#else
  gl_Position = u_camera * vec4(position, 1);
#endif
}
)";

constexpr const char* kSurfaceShader = R"(
in vec3 world, v_normal;
in vec2 uv;
in vec4 v_color;
in float v_glow;
flat in vec4 v_highlight, own0, own1;
uniform sampler2D image, u_lamps;
uniform sampler2DShadow u_second;
out vec4 o_color;

// 1 in the sun, 0 in full shadow.
float Sunlit(vec3 normal) {
  if (u_shadow == 0) return 1.0;
  vec3 p = (u_sunCamera * vec4(world + (normal * 2.5 + u_toSun * 1.5) * u_shadowPixel, 1)).xyz;
  float inside = 1 - smoothstep(0.9, 1.0, max(abs(p.x), max(abs(p.y), abs(p.z))));
  p = p * 0.5 + 0.5;
#ifdef LOW_QUALITY
  float sunlit = texture(u_second, p);
#else
  vec2 step = 1.3 / vec2(textureSize(u_second, 0));
  float sunlit = 0;
  for (int x = -1; x <= 1; ++x)
    for (int y = -1; y <= 1; ++y) sunlit += texture(u_second, p + vec3(vec2(x, y) * step, 0)) / 9;
#endif
  return mix(1, sunlit, u_shadow * inside);
}

vec3 Lamplight(vec3 normal) {
#ifdef LOW_QUALITY
  // Reads the map a little further in the normal's direction: so the side that faces a lamp is brighter.
  vec3 root = texture(u_lamps, (world.xz + normal.xz - u_lampArea.xy) * u_lampArea.zw).rgb;
  return root * root * 4;
#else
  vec3 sum = vec3(0);
  for (int i = 0; i < u_lightCount; ++i) sum += Lamp(i, u_lights[i].xyz - world, normal);
  return sum;
#endif
}

vec3 Light(vec3 normal) {
  // Toon shading: sunlight turns into shade within a short, soft band.
  float facing = dot(normal, u_toSun), sunlit = smoothstep(0.0, 0.3, facing) * Sunlit(normal);
  vec3 sum = u_sunlight * sunlit * mix(0.35, 1.3, facing * facing);
  // Ambient light is strongest from the sky above; the ground reflects a warmer and weaker light. Edges seen from the
  // side are brighter (rim light).
  float aside = 1 - clamp(dot(normal, normalize(eye - world)), 0, 1);
  float edge = aside * aside * aside * (1 - normal.y * normal.y);
  vec3 sky = mix(vec3(0.7, 0.6, 0.52), vec3(1), normal.y * 0.5 + 0.5);
  sum += u_ambient * (sky * (0.72 + 0.4 * sunlit * facing) + 0.6 * edge);
  sum += Lamplight(normal);
  return sum * min(1, u_brightest / max(max(sum.r, sum.g), max(sum.b, 0.0001)));
}

void main() {
  vec4 color = v_color;
#ifdef TEXTURED
  color *= texture(image, uv);
#endif
  vec3 normal = normalize(gl_FrontFacing ? v_normal : -v_normal);
  float glow = v_glow;
  SURFACE
#if defined(OUTLINE)
  color.rgb *= mix(vec3(0.24, 0.2, 0.26) * min(sqrt(u_ambient + u_sunlight), 1), vec3(0.6), glow);
#elif defined(LIT)
  // Adds up light in linear space, then converts it for the screen. Tone mapping compresses values near white and
  // above, so that they keep their hue.
  vec3 root = sqrt(max(Light(normal), 0));
  vec3 lit = color.rgb * mix(root, sqrt(root), 0.17);  // nearly the power of 1 / 2.2, and much cheaper
  vec3 over = max(lit - 0.75, 0) / 0.235;
  lit = min(lit, 0.75) + 0.235 * over * inversesqrt(1 + over * over);
  color.rgb = mix(lit, color.rgb, glow);
#endif
  o_color = vec4(color.rgb + v_highlight.rgb, color.a);
}
)";

// The vertex shader of all effects: a rectangle that covers the whole picture, which a software renderer fills faster
// than any other shape.
constexpr const char* kFullscreenVertexShader = R"(#version 330 core
out vec2 uv;
void main() {
  const vec2 corners[] = vec2[](vec2(0, 0), vec2(1, 0), vec2(1, 1), vec2(0, 0), vec2(1, 1), vec2(0, 1));
  uv = corners[gl_VertexID];
  gl_Position = vec4(uv * 2 - 1, 0, 1);
}
)";

// Stands in front of each of the following fragment shaders.
constexpr const char* kVersion = "#version 330 core\n";
constexpr const char* kVersionSmooth = "#version 330 core\n#define SMOOTH_EDGES\n";

constexpr const char* kBright = R"(
in vec2 uv;
uniform sampler2D image;
uniform vec4 u_settings;  // the threshold, and how many pixels to each side are read
out vec4 o_color;
void main() {
  vec2 pixel = 1.0 / vec2(textureSize(image, 0));
  float reach = u_settings.y;
  vec3 sum = vec3(0);
  for (float x = -reach; x <= reach; x += 2)
    for (float y = -reach; y <= reach; y += 2) {
      vec3 c = texture(image, uv + vec2(x, y) * pixel).rgb;
      sum += c * clamp((max(c.r, max(c.g, c.b)) - u_settings.x) / max(1 - u_settings.x, 0.01), 0, 1);
    }
  o_color = vec4(sum / ((reach + 1) * (reach + 1)), 1);
}
)";

constexpr const char* kBlur = R"(
in vec2 uv;
uniform sampler2D image;
uniform vec4 u_settings;  // one step, across and up
out vec4 o_color;
void main() {
  const float weights[5] = float[](0.204, 0.180, 0.124, 0.066, 0.028);
  vec3 sum = vec3(0);
  for (int i = -4; i <= 4; ++i) sum += texture(image, uv + u_settings.xy * i).rgb * weights[abs(i)];
  o_color = vec4(sum, 1);
}
)";

// Blurs in both directions at once.
constexpr const char* kSmallBlur = R"(
in vec2 uv;
uniform sampler2D image;
uniform vec4 u_settings;  // one step, across and up
out vec4 o_color;
void main() {
  const float weights[3] = float[](0.38, 0.24, 0.07);
  vec3 sum = vec3(0);
  for (int x = -2; x <= 2; ++x)
    for (int y = -2; y <= 2; ++y)
      sum += texture(image, uv + u_settings.xy * vec2(x, y)).rgb * (weights[abs(x)] * weights[abs(y)]);
  o_color = vec4(sum, 1);
}
)";

constexpr const char* kPostEffects = R"(
in vec2 uv;
uniform sampler2D image, u_second;
uniform vec4 u_settings;  // saturation, contrast, vignette, bloom
uniform vec4 u_tint;
out vec4 o_color;

#ifdef SMOOTH_EDGES
float BrightAt(vec2 place) {
  return dot(texture(image, place).rgb, vec3(0.3, 0.59, 0.11));
}

// Antialiasing: where the brightness jumps, blends a pixel with its neighbours along the edge. It samples the pixel's
// own corners: farther out it would miss a line one pixel wide, and break it into dashes.
vec4 Source() {
  vec2 pixel = 1.0 / vec2(textureSize(image, 0)), corner = pixel / 2;
  float a = BrightAt(uv - corner), b = BrightAt(uv + vec2(corner.x, -corner.y));
  float c = BrightAt(uv + vec2(-corner.x, corner.y)), d = BrightAt(uv + corner);
  vec2 along = vec2(c + d - a - b, a + c - b - d);
  along /= min(abs(along.x), abs(along.y)) + max((a + b + c + d) / 32, 1.0 / 128);
  along = clamp(along, -8, 8) * pixel / 6;
  return (texture(image, uv - along) + texture(image, uv + along)) / 2;
}
#else
vec4 Source() { return texture(image, uv); }
#endif

void main() {
  vec4 source = Source();
  vec3 c = (source.rgb + texture(u_second, uv).rgb * u_settings.w * (1 - source.rgb)) * u_tint.rgb;
  c = mix(vec3(dot(c, vec3(0.299, 0.587, 0.114))), c, u_settings.x);
  c = (c - 0.5) * u_settings.y + 0.5;
  c *= 1 - u_settings.z * smoothstep(0.1, 0.5, dot(uv - 0.5, uv - 0.5));
  o_color = vec4(c, source.a);
}
)";

constexpr const char* kCopyPicture = R"(
in vec2 uv;
uniform sampler2D image;
out vec4 o_color;
void main() { o_color = texture(image, uv); }
)";

}  // namespace rt::glsl
