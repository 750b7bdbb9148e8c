/*
 * Computes the game's sound sample by sample and queues it on an SDL device. Each frame,
 * keepHumming tops the queue up to a little ahead of the present, and play sets the signal that
 * the next samples mix in. Both share writtenMs, the length of sound written so far, which is the
 * time that tune and signals go by.
 */
import koffi from 'koffi'
import type { Sdl } from '../input/sdl.ts'
import type { MatchBeat } from './sample-match.ts'

const RATE = 48_000
const SIGNED_16_BIT = 0x8010
/** How much sound is handed over ahead of time. */
const AHEAD_MS = 120

const notes: Readonly<Record<MatchBeat['what'], readonly number[]>> = {
  kill: [660, 990],
  death: [220, 147],
  round: [440, 440, 660],
  won: [523, 659, 784, 1047],
}
const NOTE_MS = 90
/** One bar of the tune that plays all the time. */
const tune = [110, 165, 220, 165, 98, 147, 196, 147]
const STEP_MS = 250

const wave = (frequency: number, ms: number) => Math.sin((2 * Math.PI * frequency * ms) / 1000)

/** Plays a soft tune and a signal for each event of the match; silent on machines without a sound device. */
export function createSounds(sdl: Sdl) {
  koffi.struct('SDL_AudioSpec', {
    freq: 'int',
    format: 'uint16_t',
    channels: 'uint8_t',
    silence: 'uint8_t',
    samples: 'uint16_t',
    padding: 'uint16_t',
    size: 'uint32_t',
    callback: 'void*',
    userdata: 'void*',
  })
  const open = sdl('uint32_t SDL_OpenAudioDevice(str, int, SDL_AudioSpec*, void*, int)')
  const queue = sdl('int SDL_QueueAudio(uint32_t, void*, uint32_t)')
  const pause = sdl('void SDL_PauseAudioDevice(uint32_t, int)')
  const wanted = { freq: RATE, format: SIGNED_16_BIT, channels: 1, samples: 1024 }
  const silent = { silence: 0, padding: 0, size: 0, callback: null, userdata: null }
  const device: number = open(null, 0, { ...wanted, ...silent }, null, 0)
  // A newly opened device is paused; without this the queue would fill up and nothing would sound.
  if (device) pause(device, 0)

  let writtenMs = 0
  let signal: { what: MatchBeat['what']; fromMs: number } | undefined

  // The tune's tone fades to nothing within each step, so steps join softly. A signal's notes
  // follow each other: 100 ms into a kill, index 1 gives 990. Past the last note only the hum is
  // left.
  function loudness(ms: number) {
    const step = Math.floor(ms / STEP_MS)
    const hum = 0.12 * wave(tune[step % tune.length] ?? 110, ms) * (1 - (ms % STEP_MS) / STEP_MS)
    const note = signal && notes[signal.what][Math.floor((ms - signal.fromMs) / NOTE_MS)]
    return note ? hum + 0.35 * wave(note, ms) : hum
  }

  return {
    play(what: MatchBeat['what']) {
      // Begins with the next samples to be written, and replaces a signal that is still sounding.
      signal = { what, fromMs: writtenMs }
    },
    keepHumming(atMs: number) {
      // The first call at 0 ms asks for 120 × 48 = 5,760 samples.
      const samples = Math.floor(((atMs + AHEAD_MS - writtenMs) * RATE) / 1000)
      if (!device || samples <= 0) return
      const data = Buffer.alloc(samples * 2)
      for (let index = 0; index < samples; index += 1)
        data.writeInt16LE(Math.round(loudness(writtenMs + (index * 1000) / RATE) * 0x7fff), index * 2)
      queue(device, data, data.length)
      // Counts the samples really written, so the fraction that rounding down drops is made up for
      // in the next call.
      writtenMs += (samples * 1000) / RATE
    },
  }
}
