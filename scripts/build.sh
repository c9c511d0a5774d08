# What `play` and `check` share: the Debian packages that the game needs, and the build.
set -euo pipefail
top=$(dirname "${BASH_SOURCE[0]}")/..
# With sudo, the build would belong to root, and nobody else could go on with it. So this starts again without sudo, for
# the owner of the checkout, who also gets back what root has built there. `sudo -u` needs none of that.
if [ "$(id -u)" -eq 0 ] && [ "${SUDO_USER:-root}" != root ] && [ "$(stat -c %U "$top")" = "$SUDO_USER" ]; then
  chown -R "$SUDO_USER" "$top"
  exec sudo -u "$SUDO_USER" "$(realpath "$0")" "$@"
fi
cd -P "$top"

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
# The game starts without these, too: its music is then synthesised.
music_packages='
libfluidsynth3        playing recorded instruments
fluidr3mono-gm-soundfont  the instruments of the music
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
  local sudo=
  if [ "$(id -u)" -eq 0 ]; then
    echo "Installing the packages above."
  elif command -v sudo >/dev/null && echo "Installing the packages above with sudo, which may ask for your password." &&
    sudo true; then  # fails for an account that may not use it
    sudo=sudo
  else
    echo "An administrator has to install the packages above, with this line. Then start again." >&2
    echo "  apt-get install --no-install-recommends ${missing[*]}" >&2
    exit 1
  fi
  [ -n "${knows_packages:-}" ] || $sudo apt-get update -qq
  knows_packages=yes
  $sudo env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# offer_packages "$packages": asks only once, and never keeps anybody from playing.
offer_packages() {
  [ ! -e build/offered ] && { mkdir -p build && touch build/offered; } 2>/dev/null || return 0
  (install_packages "$1") || echo "The game starts without them." >&2
}

# configure PRESET: prepares the folder build/PRESET. Fails if it belongs to another account, and says to which.
configure() {
  local folder=build/$1 said
  if ! { mkdir -p "$folder" && touch "$folder/.ninja_log"; } 2>/dev/null; then
    echo "Only $(stat -c %U "$folder/.ninja_log" "$folder" build . 2>/dev/null | head -1) can build the game here." >&2
    return 1
  fi
  # A build knows where its checkout, CMake and the libraries were. If one of them isn't there any more, as after a move
  # or on a new release of the system, the build begins anew.
  grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" "$folder/CMakeCache.txt" &&
    sed -nE 's,^(CMAKE_ROOT|pkgcfg_lib_LIBRARIES_.*):[A-Z]+=/,/,p' "$folder/CMakeCache.txt" |
    xargs -d '\n' ls -d >/dev/null 2>&1 || rm -rf "$folder"
  if [ ! -f "$folder/build.ninja" ]; then
    echo "Building the game takes a few minutes." >&2
    said=$(cmake --preset "$1" 2>&1) || { echo "$said" >&2; exit 1; }
  fi
}

# free_memory: how many megabytes are free. A container or a systemd slice may have fewer than the machine.
free_memory() {
  local limit used
  {
    awk '/^MemAvailable/ { print int($2 / 1024) }' /proc/meminfo
    cd "/sys/fs/cgroup/$(sed -En 's/^[0-9]+:memory:/memory/p; s/^0:://p' /proc/self/cgroup | head -1)" || true
    while limit=$(cat memory.max || cat memory.limit_in_bytes); do
      used=$(sed -En 's/^(anon|total_rss) //p' memory.stat)
      [ "$limit" = max ] || echo $(((limit - used) / 1024 / 1024))
      cd ..
    done
  } 2>/dev/null | sort -n | head -1
}

# build PRESET [TARGET...]: shows how far it is on a terminal; elsewhere it is quiet unless something is wrong.
build() {
  local preset=$1 options=--quiet jobs cores
  shift
  if [ -t 2 ]; then options=; fi
  jobs=$(($(free_memory) / 700)) cores=$(nproc)  # a compiler takes up to 700 MB
  ninja -C "build/$preset" -j $((jobs < 1 ? 1 : jobs < cores ? jobs : cores)) $options "$@" >&2
}
