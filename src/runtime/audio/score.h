#pragma once

#include "runtime/audio/instrument.h"

namespace rt {

// A piece of music: a *.score file, which is loaded as an AudioClip.
//
//   tempo 90                        # beats a minute
//   beats 3                         # in a bar
//   room 0.4                        # reverb, 0 to 1
//   voice tune flute 0.8 0.2        # its name; one of Music/Instruments/; volume; pan, from -1 (left) to 1
//   voice harp harp 0.5 -0.4 g3     # ... and its floor, if it follows the chords or is a drum
//
//   call = g4 - - a4 d5 - | e5 d5 b4          # a phrase: bars with a name
//
//   part opening 0.8                # parts are played in their order; the number is the volume, and optional
//     chords: G | Em | C | Am - D7            # must come first: they decide the part's length
//     tune: call | call -12                   # a phrase is replaced by its bars; -12 lowers them by an octave
//     harp: R 1+2+3 1+2+3                     # bars are repeated until the part is full
//
//   rest 30                         # seconds without music, in which only the ambience is heard
//
// All steps of a bar are equally long: there are one or more to a beat, or each lasts one or more beats.
// A step is one of
//   c4 f#4 bb3   a note; c4 is middle C
//   1 ... 9      the chord's notes, counted upwards from the voice's floor: so they move little from chord to chord
//   R  O  F      the chord's bass, at or above the floor; its octave; the chord's fifth above that bass
//   x  o         the floor itself: a stroke of a drum, a soft stroke
//   1+2+3        several of these at once
//   -            holds the step before, also across a bar line; a note of the chord then changes with the chord
//   .            a rest
// A chord is a root (C, F#, Bb), then nothing or m, 7, m7, maj7, sus2, sus4 or dim, then maybe another bass: G/B.
struct Score {
  static constexpr int kSampleRate = 44100;  // samples a second; no harmonic may be higher than half of that, in hertz

  struct Note {
    Ref<Instrument> instrument;
    float start, length;  // seconds
    float pitch;          // hertz
    float volume, place;
  };

  std::vector<Note> notes;  // sorted by their start
  float length = 0;         // seconds
  float room = 0;

  static Score Read(std::string_view text);  // throws std::runtime_error with the first mistake and its line
};

}  // namespace rt
