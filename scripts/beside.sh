#!/usr/bin/env bash
# Measures this commit beside an earlier one, in turns, with the same benchmarks:
#
#   scripts/beside.sh COMMIT PROGRAM [FILTER]        xvfb-run scripts/beside.sh v1.0 bench_levels Pictures
#
# The earlier one is built in build/beside, with the benchmarks of today; what it can't compile can't be compared.
set -eu
cd "$(dirname "$(realpath "$0")")/.."
commit=$1 program=$2 filter=${3:-.}
before=build/beside

[ -d $before ] || git worktree add --quiet --force --detach $before "$commit"
git -C $before checkout --quiet --force "$commit"
rm -rf $before/bench && cp -r bench $before/bench
for tree in $before .; do
  [ -f $tree/build/release/build.ninja ] || (cd $tree && cmake --preset release >/dev/null)
  ninja -C $tree/build/release --quiet "$program"
done

"build/release/$program" --benchmark_list_tests --benchmark_filter="$filter" | while read -r name; do
  for tree in $before .; do
    line=$(cd $tree && "build/release/$program" --benchmark_filter="^$name\$" 2>/dev/null | tail -n 1)
    printf '%-7s %s\n' "$([ $tree = . ] && echo now || echo before)" "$line"
  done
done
