import type { MomentCategory } from '../moments.ts'
import type { LibraryClip } from '../records/library.ts'
import { event, request } from './define.ts'

export interface ReviewedClip extends LibraryClip {
  /** The best of what the game told about it. */
  moment?: Exclude<MomentCategory, 'custom' | 'audio_peak'>
}

/** What the client shows after a play session. Times are epoch milliseconds. */
export interface SessionReview {
  startedAtMs: number
  endedAtMs: number
  /** Newest first; never empty. */
  clips: readonly ReviewedClip[]
}

export interface ArmedGame {
  name: string | null
  /** How many lines its clips have at most, which may be fewer than the player chose; 0 when as many as the game. */
  height: number
  /** Its clips have everything in them that the player hears. */
  hasSound: boolean
}

export const gameState = {
  /** Null while the recorder's buffer is not armed. */
  getArmedGame: request<() => ArmedGame | null>('recorder:get-armed-game'),
  onArmedGameChanged: event('recorder:armed-changed'),
  isInGame: request<() => boolean>('desktop:in-game'),
  onGameLaunched: event('desktop:game-launched'),
  onGameLeft: event('desktop:game-left'),
  /** Handed out once. */
  takeSessionReview: request<() => SessionReview | undefined>('session-review:take'),
  onSessionReviewReady: event('session-review:ready'),
}
