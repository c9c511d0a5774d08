#!/bin/sh
# compile.sh ROOT COMPILER ARGUMENT...: the compiler behind ccache, so that one compiled file serves every checkout on
# this machine, whatever its folder.
export CCACHE_BASEDIR="$1" CCACHE_NOHASHDIR=1 CCACHE_SLOPPINESS=pch_defines,time_macros
export CCACHE_INODECACHE=1  # or it reads the 100 MB of the precompiled header for each file
shift

# While an old precompiled header lies there, ccache looks at that in place of the headers that have changed. A changed
# comment must make a new one, too: g++ would include the changed header a second time.
for argument; do
  case $argument in *.gch) rm -f "$argument"; export CCACHE_COMMENTS=1 ;; esac
done
exec ccache "$@"
