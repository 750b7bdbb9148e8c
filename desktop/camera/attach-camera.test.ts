/*
 * Makes short recordings with the real ffmpeg and has createAttachCamera cut a camera track for
 * them. The clip and the camera segments carry pieces of one noise, so their sound can tell how
 * wrong the segments' start times are. Each segment has its own colour, and the colour at a given
 * second of the result shows which segment landed there.
 */
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { newTempFolder } from '../files/test/temp-folder.ts'
import { readMp4Duration } from '../media/clips/mp4-boxes.ts'
import { colorAt, ffmpegPath } from '../media/test/clips.ts'
import { createAttachCamera } from './attach-camera.ts'
import type { CameraSegment } from './plan-cut.ts'

const folder = newTempFolder('attach')
const clipPath = join(folder, 'clip.mp4')
const track = join(folder, 'tracks', 'clip.facecam.mp4')
const START = 1_700_000_000_000
/** The camera's clock is late by this. */
const CLOCK_ERROR_MS = 700
let segments: CameraSegment[]

/** Noise that is the same at the same second of the day, as a voice is in both recordings. */
function record(path: string, color: string, fromSec: number, lengthSec: number) {
  const picture = ['-f', 'lavfi', '-i', `color=${color}:s=160x120:r=30:d=${lengthSec}`]
  // The fixed seed together with the seek makes second 5 sound alike in every file that holds it.
  const sound = ['-f', 'lavfi', '-ss', String(fromSec), '-i', 'anoisesrc=seed=7:r=48000:a=0.3:d=60']
  execFileSync(ffmpegPath, ['-v', 'error', ...picture, ...sound, '-t', String(lengthSec), path])
}

beforeAll(() => {
  record(clipPath, 'black', 4, 8)
  segments = ['red', 'lime', 'blue', 'yellow'].map((color, index) => {
    const file = join(folder, `${index}.webm`)
    record(file, color, index * 5, 5)
    // The sound begins at index * 5 seconds, but the stated start is 700 ms more.
    return { file, startedAtEpochMs: START + index * 5000 + CLOCK_ERROR_MS, durationMs: 5000 }
  })
})

/**
 * An offset of 60 cancels the fixed lead of 60 ms, so only the clock error can move the cut.
 */
const attach = (hearsMicrophone: boolean, offsetMs = 60) =>
  createAttachCamera({
    ffmpegPath: () => ffmpegPath,
    capture: {
      hearsMicrophone: () => hearsMicrophone,
      waitForFootage: async () => undefined,
      whileAttaching: (task) => task(),
    },
    footage: { segments: async () => segments, sweep: async () => undefined },
    tracks: { pathFor: () => track },
    timing: () => ({ label: 'Cam', offsetMs }),
  })

test('the voice tells where the camera belongs, whatever its clock says', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const clip = { clipPath, clipStartMs: START + 4000, clipEndMs: START + 12_000 }
  expect(await attach(true)(clip)).toEqual({ file: track, offsetSec: 0 })
  expect(await readMp4Duration(track)).toBeCloseTo(8, 1)
  // The measured 700 ms moves the cut to 4700 after START. Red is stated to end at 5700, so lime
  // begins at 1 s and blue at 6 s.
  expect([0.85, 1.15, 5.85, 6.15].map((sec) => colorAt(track, sec))).toEqual(['red', 'lime', 'lime', 'blue'])
  // By the clock alone it comes late.
  await attach(false)(clip)
  // Here the cut starts at 4000, so red lasts until 1.7 s.
  expect([1.55, 1.85].map((sec) => colorAt(track, sec))).toEqual(['red', 'lime'])
})

test('a clip from before the camera keeps none', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const before = { clipPath: 'other.mp4', clipStartMs: START - 9000, clipEndMs: START - 1000 }
  expect(await attach(false)(before)).toBeUndefined()
  expect(existsSync(join(folder, 'tracks', 'other.facecam.mp4'))).toBe(false)
})
