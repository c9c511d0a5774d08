#!/usr/bin/env bash
# Draws the pictures that show while a place is loading, with the game's own eyes. Run it again when places look
# different: after ./play, with the packages ninja-build and imagemagick. With names, it draws only those:
#   scripts/loading_pictures.sh loading_camp
set -euo pipefail
cd -P "$(dirname "${BASH_SOURCE[0]}")/.."
ninja -C build/release look

# Of each picture its file, what it shows, and the row and column where the hero stands in it.
pictures='
level_tutorial_v2                      Locations/level_tutorial_v2                      7,8
loading_camp                           Locations/level_camp                             8,9
loading_forest                         Locations/level_woods                            9,20
loading_dungeon                        Dungeons/Archive/entrance                        4,5
level_c2_big_gate                      Locations/level_c2_big_gate                      7,16
loading_tavernout                      Locations/level_c2_tavern_out                    7,9
loading_tavern                         Locations/level_c2_interior_tavern               3,6
loading_interior                       Dungeons/Archive/reading_room                    6,5
level_c2_road_encounter_first_warrior  Locations/level_c2_road_encounter_first_warrior  8,13
loading_graveyard                      Locations/level_c2_north_graveyard               6,17
loading_forest2                        Locations/level_c2_bandits_camp                  19,7
loading_swamplord                      Locations/level_c3_swamp_lord                    8,30
loading_forest3                        Locations/level_c3_swamp_lord                    12,7
loading_swampcamp                      Locations/level_c3_bandits_camp                  7,15
loading_labyrinth                      Locations/level_c3_labyrinth                     6,12
loading_gloamfenstart                  Locations/level_gloamfen_01                      19,11
loading_gloamfencamp                   Locations/level_gloamfen_04                      9,14
level_gloamfen_04_dungeon1             Locations/level_gloamfen_04_dungeon1             6,10
loading_gloamfendungeon                Locations/level_gloamfen_04_dungeon1             14,15
loading_gloamfenboss                   Locations/level_gloamfen_06                      12,11
loading_gloamfen                       Locations/level_gloamfen_07                      6,13
loading_road                           Locations/level_road_encounter_wolves            6,9
level_road_encounter_tollmen           Locations/level_road_encounter_tollmen           5,9
level_road_treasure_cart               Locations/level_road_treasure_cart               7,8
level_citadel_keep                     Locations/level_citadel_keep                     7,11
loading_survival                       Locations/level_survival_graveyard               9,9
loading_survivalhalloween              Locations/level_survival_halloween               9,13
level_map                              Scenes/Map/land                                  1,1
'
for name; do
  grep -q "^$name " <<<"$pictures" || { echo "There is no row for $name." >&2; exit 1; }
done
wanted=" ${*:-} "
made=$(mktemp --suffix .png)
trap 'rm -f "$made"' EXIT
while read -r name place at; do
  [ -n "$name" ] || continue
  [[ $# -eq 0 || $wanted == *" $name "* ]] || continue
  echo "$name"
  build/release/look --picture "$made" --size 896x504 --at "$at" "$place" >/dev/null  # as large as UI/Loading shows it
  convert "$made" -strip -sampling-factor 1x1 -quality 92 "content/UI/Textures/Loadings/$name.jpg"
done <<<"$pictures"
