/*
 * Checks on a real folder which footage is kept and when a wait for it ends. The clock and the
 * lists of clips are handed in, so ages are exact and a test can change what is still needed
 * between two sweeps.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../files/test/temp-folder.ts'
import { createFootage } from './footage.ts'

const MINUTE = 60_000
const NOW = 100 * MINUTE
const data = new Uint8Array([1])

test('footage goes after six minutes, but not while a clip is being saved that shows it', async () => {
  const folder = newTempFolder('footage')
  let clipsAskedAtMs: number[] = [NOW - 3 * MINUTE]
  let owedClips: { clipStartMs: number; clipEndMs: number }[] = []
  const footage = createFootage({
    folder,
    now: () => NOW,
    clipsAskedAtMs: () => clipsAskedAtMs,
    owedClips: () => owedClips,
  })
  for (const minutesAgo of [10, 7, 1])
    await footage.add({ startedAtEpochMs: NOW - minutesAgo * MINUTE, durationMs: 5000, data })
  // Neither stray file may count as footage; the part file would add an 8 to the minutes.
  writeFileSync(join(folder, `facecam-${NOW - 8 * MINUTE}-5000.webm.part`), '')
  writeFileSync(join(folder, 'notes.webm'), '')
  const minutes = async () => (await footage.segments()).map((each) => (NOW - each.startedAtEpochMs) / MINUTE)

  await footage.sweep()
  // Six minutes before a request made 3 minutes ago is 9 minutes ago: the piece from 7 stays, the
  // one from 10 goes.
  expect(await minutes()).toEqual([7, 1])
  clipsAskedAtMs = []
  await footage.sweep()
  expect(await minutes()).toEqual([1])
  expect(readdirSync(folder)).toHaveLength(2)

  // The program ends before a clip has got its camera.
  await footage.add({ startedAtEpochMs: NOW - 2 * MINUTE, durationMs: 5000, data })
  // The piece starts exactly where this clip ends and is still kept.
  owedClips = [{ clipStartMs: NOW - 3 * MINUTE, clipEndMs: NOW - 2 * MINUTE }]
  await footage.clearRest()
  expect(await minutes()).toEqual([2])
  owedClips = []
  await footage.clearRest()
  expect(await minutes()).toEqual([])
})

test('whoever waits for footage hears when it is there, and in the end anyway', async () => {
  const footage = createFootage({ folder: newTempFolder('footage') })
  const arrival = footage.arrival(9000, 60_000)
  await footage.add({ startedAtEpochMs: 1, durationMs: 5000, data })
  expect(footage.has(9000)).toBe(false)
  // The first piece ends at 5001; this one reaches 10001 and so covers 9000.
  await footage.add({ startedAtEpochMs: 5001, durationMs: 5000, data })
  await arrival
  expect(footage.has(9000)).toBe(true)
  // Nothing reaches 99000, so the limit of 10 ms ends the wait, without an error.
  await footage.arrival(99_000, 10)
})
