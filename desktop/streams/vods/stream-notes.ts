import { catalogueTitle } from '../../../shared/game-events/catalogue.ts'
import { cleanGameTitle } from '../../../shared/game-title.ts'
import type { MomentCategory, MomentContext } from '../../../shared/moments.ts'
import type { StreamJournal } from '../sessions/stream-journal.ts'

/** A moment of play as its game has just told it. */
interface ToldMoment {
  category: MomentCategory
  atMs: number
  context?: MomentContext
  round?: number
  aceEligible?: true
  countsByRound?: true
}

/** Notes moments and games in the journal of the stream that is live. */
export interface StreamNotes {
  noteMoment(owGameId: string, moment: ToldMoment): void
  /** Another game may be played now. */
  noteGame(): Promise<void>
}

export function createStreamNotes(options: {
  journal: StreamJournal
  /** How long after a moment its event arrives. */
  leadMs: (owGameId: string) => number
  /** Nothing while no game is played. */
  currentGame: () => Promise<string | undefined>
  /** The game that is played, also while another window is in front. */
  heldGameWindow: () => { title: string } | undefined
}): StreamNotes {
  const { journal, leadMs, currentGame, heldGameWindow } = options
  let lastGame: { sessionClientId: string; name: string } | undefined
  let wasDropped = false

  const nameOf = (owGameId: string) => catalogueTitle(owGameId)?.name ?? cleanGameTitle(heldGameWindow()?.title ?? '')

  return {
    noteMoment(owGameId, { category, atMs, context = {}, round, aceEligible, countsByRound }) {
      if (journal.activeSessionId() === null) {
        if (!wasDropped)
          console.log(
            `[vod] ${category} in ${owGameId} arrived with no stream session open; nothing is journaled until OBS reports a stream (is the bridge connected?)`,
          )
        wasDropped = true
        return
      }
      wasDropped = false
      const gameName = nameOf(owGameId)
      journal.record({
        atMs: atMs - leadMs(owGameId),
        category,
        source: 'gep-event',
        owGameId,
        ...(gameName && { gameName }),
        ...(Object.keys(context).length > 0 && { context }),
        ...(round !== undefined && { round }),
        ...(aceEligible && { aceEligible }),
        ...(countsByRound && { countsByRound }),
      })
    },
    async noteGame() {
      const sessionClientId = journal.activeSessionId()
      if (sessionClientId === null) return
      const atMs = Date.now()
      try {
        const name = await currentGame()
        const isKnown = lastGame?.sessionClientId === sessionClientId && lastGame.name === name
        if (!name || isKnown || journal.activeSessionId() !== sessionClientId) return
        lastGame = { sessionClientId, name }
        journal.recordGame({ atMs, gameName: name })
        console.log(`[vod] ${name} started in session ${sessionClientId}`)
      } catch (error) {
        console.warn('[vod] could not name the game for the journal', error)
      }
    },
  }
}
