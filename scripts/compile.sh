#!/bin/sh
# compile.sh ROOT COMPILER ARGUMENT...: the compiler behind ccache, so that one compiled file serves every checkout on
# this machine, whatever its folder.
export CCACHE_BASEDIR="$1" CCACHE_NOHASHDIR=1 CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_PCH_EXTSUM=1
shift

for argument; do
  case $argument in *.gch) header=$argument ;; esac
done
[ -n "${header:-}" ] || exec ccache "$@"

# While an old precompiled header lies there, ccache looks at that in place of the headers that have changed. The sum
# beside the new one spares it reading 100 MB for each file.
rm -f "$header" "$header.sum"
ccache "$@" && md5sum <"$header" >"$header.sum"
