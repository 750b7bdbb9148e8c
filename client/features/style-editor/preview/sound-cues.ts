import type { PlannedSound } from '../../../../shared/style-packs/planning.ts'

/** Plays the sounds of a template together with its preview. */

export interface PlayingSound {
  moveTo(sec: number): void
  stop(): void
}
/** Returns undefined if the sound can't be played. */
type StartSound = (cue: PlannedSound, fromSec: number, onEnd: () => void) => PlayingSound | undefined

/** A larger step means that the preview has jumped. */
const STEP_MAX_SEC = 0.25

const keyOf = ({ triggerIndex, momentIndex, soundId, startSec }: PlannedSound) =>
  [triggerIndex, momentIndex, soundId, startSec].join(':') // missing values become empty
const isLive = ({ startSec, playedSec }: PlannedSound, sec: number) => startSec <= sec && sec < startSec + playedSec

export function createSoundCues(start: StartSound) {
  const active = new Map<string, PlayingSound>()
  let cues: readonly PlannedSound[] = []
  let isOn = false
  let now = 0

  function play(cue: PlannedSound, sec: number) {
    const key = keyOf(cue)
    if (active.has(key)) return
    // A stopped sound may report its end after the next one of the same kind has started.
    const sound: PlayingSound | undefined = start(cue, Math.max(0, sec - cue.startSec), () => {
      if (active.get(key) === sound) active.delete(key)
    })
    if (sound) active.set(key, sound)
  }
  const playLive = (sec: number) => {
    for (const cue of cues) if (isLive(cue, sec)) play(cue, sec)
  }
  function stopAll() {
    for (const sound of active.values()) sound.stop()
    active.clear()
  }
  /** After a jump, sounds that are still playing continue at the right position. */
  function align(sec: number) {
    for (const cue of cues) {
      const sound = active.get(keyOf(cue))
      if (isLive(cue, sec)) sound?.moveTo(sec - cue.startSec)
      else if (sound) {
        sound.stop()
        active.delete(keyOf(cue))
      }
    }
    playLive(sec)
  }

  return {
    setCues(next: readonly PlannedSound[]) {
      if (JSON.stringify(next) === JSON.stringify(cues)) return
      stopAll()
      cues = next
      if (isOn) playLive(now)
    },
    setPlaying(next: boolean) {
      if (next === isOn) return
      isOn = next
      if (isOn) playLive(now)
      else stopAll()
    },
    setTime(sec: number) {
      const before = now
      now = sec
      if (!isOn) return
      if (sec < before) {
        stopAll()
        playLive(sec)
      } else if (sec - before > STEP_MAX_SEC) align(sec)
      else for (const cue of cues) if (before <= cue.startSec && cue.startSec < sec) play(cue, sec)
    },
    stopAll,
  }
}
