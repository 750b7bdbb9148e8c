/*
 * Drives the sound cues with chosen times and a fake player that writes down starts, moves and
 * stops.
 */
import { expect, test } from 'vitest'
import type { PlannedSound } from '../../../../shared/style-packs/planning.ts'
import { createSoundCues } from './sound-cues.ts'

const cue = (soundId: string, startSec: number, playedSec: number): PlannedSound => ({
  soundId,
  ref: { kestovaSound: soundId },
  triggerIndex: 0,
  startSec,
  playedSec,
  gain: 1,
})

test('sounds start at their time, follow jumps, and start again with the preview', () => {
  const heard: string[] = []
  const ends: (() => void)[] = []
  const cues = createSoundCues(({ soundId }, fromSec, onEnd) => {
    ends.push(onEnd)
    heard.push(`${soundId} from ${fromSec.toFixed(1)}`)
    return {
      moveTo: (sec) => heard.push(`${soundId} to ${sec.toFixed(1)}`),
      stop: () => heard.push(`${soundId} ends`),
    }
  })
  const after = (sec: number) => {
    heard.length = 0
    cues.setTime(sec)
    return [...heard]
  }
  // The horn is live from 1 until just before 5, the drum from 1.2 until just before 1.3. The step
  // from 1.15 to 3 is a jump, so the drum is skipped; going back to 1.25 restarts whatever is live
  // there.
  cues.setCues([cue('horn', 1, 4), cue('drum', 1.2, 0.1)])
  cues.setPlaying(true)
  expect(after(0.95)).toEqual([])
  expect(after(1.15)).toEqual(['horn from 0.1'])
  expect(after(3)).toEqual(['horn to 2.0'])
  expect(after(1.25)).toEqual(['horn ends', 'horn from 0.3', 'drum from 0.1'])
  // It mustn't remove the second horn, which still has to be stopped at 5.
  ends[0]?.() // the first horn reports its end late
  expect(after(5)).toEqual(['horn ends', 'drum ends'])
})
