import { getBridge } from './build.ts'

const REPLAY_KEY = 'kestova.developer.replayOneTimePrompts'

/** Staging builds may show one-time prompts again and again, to work on them. */
export function replaysOneTimePrompts(): boolean {
  return getBridge()?.isStagingBuild === true && localStorage.getItem(REPLAY_KEY) === '1'
}

export function setReplayOneTimePrompts(on: boolean) {
  if (on) localStorage.setItem(REPLAY_KEY, '1')
  else localStorage.removeItem(REPLAY_KEY)
}
