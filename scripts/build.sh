# What `play` and `check` share: the Debian packages that the game needs, and the build.
set -euo pipefail
cd -P "$(dirname "${BASH_SOURCE[0]}")/.."

# What each package is for. A package that is there already costs nothing.
packages='
g++                   compiles the game
cmake                 plans the build
ninja-build           runs the build
pkg-config            finds the libraries
ccache                spares files that have not changed
mold                  links quickly
libsdl2-dev           window, keyboard, mouse and gamepads
libdecor-0-plugin-1-cairo  frames the window on Wayland
libepoxy-dev          drawing with OpenGL
libgl1-mesa-dri       drawing on machines without a graphics card
libegl1               drawing without a screen
libpng-dev            reading and writing pictures
libturbojpeg0-dev     reading the pictures of places
libbullet-dev         falling and bumping
librecast-dev         finding the way
libopenal-dev         sound
rapidjson-dev         reading and writing JSON
libzip-dev            the save archive
zlib1g-dev            compression
libssl-dev            digests
libcurl4-openssl-dev  downloads
libfmt-dev            texts
libenet-dev           playing online
libfreetype-dev       painting letters
libharfbuzz-dev       setting letters side by side
libunibreak-dev       breaking lines
libfontconfig-dev     finding fonts
fonts-vollkorn        the letters of titles
fonts-sil-andika      the letters of all else
fonts-wqy-microhei    Chinese, Japanese and Korean letters
'
test_packages='
libgtest-dev          the tests
libbenchmark-dev      the benchmarks
libboost-dev          a reference for the benchmarks
libebur128-dev        measures how loud an evening is
xvfb                  a screen for benchmarks of pictures where there is none
xauth                 lets them onto it
'

# install_packages "$packages": asks for what is missing, once, and says why.
install_packages() {
  local missing=() name why
  while read -r name why; do
    [ -z "$name" ] && continue
    dpkg-query -W -f='${Status}' "$name" 2>/dev/null | grep -q 'ok installed' && continue
    missing+=("$name")
    printf '  %-22s %s\n' "$name" "$why"
  done <<<"$1"
  [ ${#missing[@]} -eq 0 ] && return
  command -v apt-get >/dev/null || { echo "Please install the packages above, then start again." >&2; exit 1; }
  local sudo=()
  if [ "$(id -u)" -ne 0 ]; then
    if command -v sudo >/dev/null; then
      echo "Installing the packages above with sudo, which may ask for your password."
      sudo true && sudo=(sudo)  # it fails for whoever may not use it
    fi
    if [ ${#sudo[@]} -eq 0 ]; then
      echo "An administrator has to install the packages above, with this line. Then start again." >&2
      echo "  apt-get install --no-install-recommends ${missing[*]}" >&2
      exit 1
    fi
  else
    echo "Installing the packages above."
  fi
  "${sudo[@]}" apt-get update -qq
  "${sudo[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# configure PRESET: prepares the folder build/PRESET, once.
configure() {
  local preset=$1 said
  # A build knows where its checkout was: after a move it begins anew.
  grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "build/$preset/CMakeCache.txt" || rm -rf "build/$preset"
  if [ ! -f "build/$preset/build.ninja" ]; then
    echo "The first build takes a few minutes." >&2
    said=$(cmake --preset "$preset" 2>&1) || { echo "$said" >&2; exit 1; }
  fi
}

# build PRESET [TARGET...]: shows how far it is on a terminal; elsewhere it is quiet unless something is wrong.
build() {
  local preset=$1 options=--quiet jobs
  shift
  if [ -t 2 ]; then options=; fi
  jobs=$(awk '/^MemAvailable/ { print int($2 / 400000) + 1 }' /proc/meminfo)  # a compiler takes some 400 MB
  if [ "$jobs" -lt "$(nproc)" ]; then options+=" -j $jobs"; fi
  ninja -C "build/$preset" $options "$@" >&2
}
