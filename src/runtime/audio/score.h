#pragma once

#include "runtime/audio/instrument.h"

namespace rt {

// A piece of music: a *.score file, which is loaded as an AudioClip.
//
//   tempo 90                        # beats a minute
//   beats 3                         # in a bar
//   room 0.4                        # how much of it the walls give back
//   voice tune flute 0.8 0.2        # its name; one of Music/Instruments/; volume; place, from -1 (left) to 1
//   voice harp harp 0.5 -0.4 g3     # ... and its floor, if it follows the chords or beats a drum
//
//   call = g4 - - a4 d5 - | e5 d5 b4          # a phrase: bars with a name
//
//   part opening 0.8                # parts are played in their order; the number, if any, is how loud
//     chords: G | Em | C | Am - D7            # comes first, and says how long the part is
//     tune: call | call -12                   # a phrase stands for its bars, moved by so many semitones
//     harp: R 1+2+3 1+2+3                     # a line that is shorter than its part is repeated
//
// The steps of a bar share its time evenly: one, two or more to a beat, or whole beats each. A step is one of
//   c4 f#4 bb3   a note; c4 is the middle one
//   1 ... 9      the chord's notes, counted upward from the voice's floor: so chords move by the shortest way
//   R  O  F      the chord's bass, at or above the floor; its octave; the chord's fifth above that bass
//   x  o         the floor itself: a stroke, a soft stroke
//   1+2+3        several of these at once
//   -            the step before goes on, also over the bar line; what is counted from the chord moves with it
//   .            a rest
// A chord is a root (C, F#, Bb), then nothing or m, 7, m7, maj7, sus2, sus4 or dim, then maybe another bass: G/B.
struct Score {
  static constexpr int kRate = 24000;  // samples a second when it is played: no harmonic may pass half of that

  struct Note {
    Ref<Instrument> instrument;
    float start, length;  // seconds
    float pitch;          // hertz
    float volume, place;
  };

  std::vector<Note> notes;  // by their start
  float length = 0;         // seconds
  float room = 0;

  static Score Read(std::string_view text);  // throws the first mistake, with its line
};

}  // namespace rt
