import { event, request } from './define.ts'

/** What the client shows after a play session. */
export type SessionReview = Readonly<Record<string, unknown>>

export const gameState = {
  /** Null while the recorder's buffer is not armed. */
  getArmedGame: request<() => { name: string | null } | null>('recorder:get-armed-game'),
  onArmedGameChanged: event('recorder:armed-changed'),
  isInGame: request<() => boolean>('desktop:in-game'),
  onGameLaunched: event('desktop:game-launched'),
  /** Handed out once. */
  takeSessionReview: request<() => SessionReview | undefined>('session-review:take'),
  onSessionReviewReady: event('session-review:ready'),
}
