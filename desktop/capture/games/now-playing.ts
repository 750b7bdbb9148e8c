import { nameKeyOf } from '../../../shared/game-title.ts'
import { createServiceApi } from '../../service/service-api.ts'
import type { GameCatalogue } from './game-catalogue.ts'

const HEARTBEAT_MS = 60_000
const RETRY_MS = 1_500
const SEND_TIMEOUT_MS = 8_000
const TOO_MANY = 429

/** The game that the player is in. Its name may not be known yet. */
interface PlayedGame {
  game: string | undefined
  exePath?: string | undefined
  /** The name is a window's title, which may say anything. */
  fromWindow?: boolean | undefined
}

/** Tells the service which game is being played, for the player's profile. */
export interface NowPlayingReporter {
  setSession(session: PlayedGame | null): void
  /** To be called when the setting or the account changes. */
  refresh(): void
  /**
   * To be called when the player signs out: tells the service that nothing is played any more, as long as the token is
   * valid.
   */
  forget(): void
  /** Ends once the service knows that nothing is played any more. */
  stop(): Promise<void>
}

interface Session extends PlayedGame {
  startedAt: string
}
interface Report {
  externalGameId: string
  startedAt: string
  token: string
}

function isSameGame(one: PlayedGame, other: PlayedGame) {
  if (one.exePath && other.exePath) return one.exePath.toLowerCase() === other.exePath.toLowerCase()
  return nameKeyOf(one.game ?? '') === nameKeyOf(other.game ?? '')
}

/** Whether both are the same game: a game often gets its name, or a better one, while it runs. */
const continues = (next: PlayedGame, former: PlayedGame) =>
  !next.game ||
  !former.game ||
  next.game === former.game ||
  (Boolean(next.fromWindow) !== Boolean(former.fromWindow) && isSameGame(next, former))

export function createNowPlayingReporter({
  serviceUrl,
  accessToken,
  isEnabled,
  catalogue,
}: {
  serviceUrl: string
  accessToken: () => string | undefined
  isEnabled: () => boolean
  catalogue: Pick<GameCatalogue, 'steamCatalogEntry' | 'lookupGameByName'>
}): NowPlayingReporter {
  let session: Session | undefined
  let reported: Report | undefined
  /** The token of a player who has signed out, while the service still shows them as playing. */
  let farewell: string | undefined
  /** Grows with each change, so that answers to older questions can be recognised and dropped. */
  let changes = 0
  let signOuts = 0
  let running: Promise<void> | undefined
  let runAgain = false
  /** Set when the service must be told again what it knows already. */
  let resend: 'heartbeat' | 'retry' | undefined
  let heartbeat: NodeJS.Timeout | undefined
  let retry: NodeJS.Timeout | undefined
  let stopped = false
  let failing = false

  /** Without a game, nothing is played any more. */
  async function send(token: string, game?: Omit<Report, 'token'>) {
    const service = createServiceApi({ serviceUrl, accessToken: () => token })
    const answer = await (game
      ? service.call('POST /api/users/me/now-playing', { body: game }, { timeoutMs: SEND_TIMEOUT_MS })
      : service.call('DELETE /api/users/me/now-playing', {}, { timeoutMs: SEND_TIMEOUT_MS }))
    const { ok, status } = answer
    if (ok) failing = false
    if (ok || status === TOO_MANY) return status
    if (!failing) console.warn(`[now-playing] ${game ? 'POST' : 'DELETE'} failed`, answer.message || status)
    failing = true
    return undefined
  }

  async function clear() {
    const last = reported
    reported = undefined
    if (last) await send(accessToken() ?? last.token)
  }

  /** The service's own name for what is played; a window's title alone must agree with it. */
  async function findGame({ game = '', exePath, fromWindow }: Session) {
    const steamGame = exePath ? await catalogue.steamCatalogEntry(exePath) : undefined
    if (steamGame?.externalGameId) return { externalGameId: steamGame.externalGameId, name: steamGame.name ?? game }
    const found = await catalogue.lookupGameByName(game)
    return found && fromWindow && nameKeyOf(found.name) !== nameKeyOf(game) ? undefined : found
  }

  async function update() {
    const asked = resend
    resend = undefined
    const playing = session
    const token = accessToken()
    if (!playing?.game || !token || stopped || !isEnabled()) return clear()

    const startedAfter = { changes, signOuts }
    const game = await findGame(playing)
    if (changes !== startedAfter.changes) return
    if (!game) return clear()
    const { externalGameId, name } = game
    const { startedAt } = playing
    const isNews = reported?.externalGameId !== externalGameId || reported.startedAt !== startedAt
    if (!isNews && !asked) return

    const status = await send(token, { externalGameId, startedAt })
    if (status === TOO_MANY && asked !== 'retry') return resendLater()
    if (status === undefined || status === TOO_MANY || signOuts !== startedAfter.signOuts) return
    reported = { externalGameId, startedAt, token }
    if (isNews) console.log(`[now-playing] reporting ${name}`)
  }

  function resendLater() {
    if (stopped || !session) return
    clearTimeout(retry)
    retry = setTimeout(ask, RETRY_MS, 'retry').unref()
  }

  function ask(by: 'heartbeat' | 'retry') {
    resend = by
    refresh()
  }

  async function sayFarewell() {
    const token = farewell
    farewell = undefined
    if (token) await send(token)
  }

  /** Sends one update at a time, and one more if something has changed meanwhile. */
  async function runUpdates() {
    do {
      runAgain = false
      await sayFarewell()
      await update().catch((error: unknown) => console.warn('[now-playing] update failed', error))
    } while (runAgain)
    running = undefined
  }

  function refresh() {
    if (running) runAgain = true
    else running = runUpdates()
  }

  function endTimers() {
    clearInterval(heartbeat)
    clearTimeout(retry)
    heartbeat = undefined
    retry = undefined
  }

  return {
    setSession(next) {
      changes += 1
      if (next) {
        const startedAt = session && continues(next, session) ? session.startedAt : new Date().toISOString()
        session = { ...next, startedAt }
        heartbeat ??= setInterval(ask, HEARTBEAT_MS, 'heartbeat').unref()
      } else {
        session = undefined
        endTimers()
      }
      refresh()
    },
    refresh,
    forget() {
      if (!reported && !running) return
      changes += 1
      signOuts += 1
      farewell = accessToken() ?? reported?.token
      reported = undefined
      refresh()
    },
    async stop() {
      stopped = true
      changes += 1
      endTimers()
      refresh()
      await running
    },
  }
}
