/*
 * Follows the running games through the event package or a recorded match, and answers which
 * moments, match and experience belong to a clip. An arrival is logged, parsed and counted, then
 * passed through the burst order to the outcome tracker, whose callbacks fill the moment ring and
 * inform the listeners. Detection and exit open and close a game's session, and the order in which
 * sessions were opened decides which game counts as current. Listeners are attached once, at the
 * start or when the package becomes ready, and stop() undoes this.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { isIgnoredGame } from '../../../shared/game-events/catalogue.ts'
import { normaliseKey } from '../../../shared/game-events/keys.ts'
import { markerCategoryOf } from '../../../shared/moments.ts'
import type { ClipExperience } from '../../../shared/records/library.ts'
import type { GameEventEvents, GameEventPackage, PackageSet } from '../../platform/game-platform.ts'
import { createBurstOrder, type ToldArrival } from './burst-order.ts'
import { openGepDiagnostics } from './diagnostics/diagnostics.ts'
import type { ClipWindowRecord } from './diagnostics/offset-trace.ts'
import { openGepReplay } from './diagnostics/replay.ts'
import { createFeaturePolls, registerGepFeatures } from './feature-registration.ts'
import type { CurrentMatch } from './match/match-context.ts'
import { createMatchOutcomeTracker, type GameMoment } from './match/match-outcome-tracker.ts'
import { anyGame, createGepMomentRing, type ClipMoment, type GameFilter } from './moment-ring.ts'
import { detectionLeadMs, knownAfterMs, measuredHandles } from './offsets.ts'
import type { PackageVersions } from './package-versions.ts'
import { parseArrival, type Arrival, type Channel } from './payload.ts'
import { logText, redact } from './redaction.ts'
import { createGepSessionTracker, elevatedSession, type GepSessionRecord } from './session-tracker.ts'

/** Games in which players build their own games ("experiences"). An info says which one is being played. */
const HAS_EXPERIENCES: ReadonlySet<string> = new Set(['4688', '22174'])

interface GameSession {
  id: string
  /** ISO time. */
  startedAt: string
  owGameId: string
  /**
   * Left out when no handles have been measured for the game.
   */
  handles?: { preSec: number; postSec: number }
}

export interface GepListeners {
  /** Of the game that is played, not of one behind it. */
  onMoment?(owGameId: string, moment: GameMoment): void
  onRoundOver?(owGameId: string, round: number): void
  onGameExit?(owGameId: string): void
  /** A game has ended, or runs as administrator so that nothing is heard of it. */
  onSessionSummary?(session: GepSessionRecord): void
}

interface GepServiceOptions extends GepListeners {
  /** Without any, only a recorded match can be followed. */
  packages: PackageSet | undefined
  versions: PackageVersions
  /** How many kills make a multi-kill. */
  leastKills: (owGameId: string) => number
  /** Undefined while it isn't known which of the running games the player is in. */
  findPlayedGame?: () => GameFilter | undefined
  userData: string
  appVersion: string
  isPackaged: boolean
  isStagingChannel: () => boolean
}

/** Turns what the running games report into moments of play. Of several games, the one that started last counts. */
export interface GepService {
  stop(): void
  /** Picks the game that the player is in now. */
  playedGame(): GameFilter
  /** The moments between two times in epoch milliseconds. Waits until the events of the end have arrived. */
  collectClipMoments(startMs: number, endMs: number, isShown?: GameFilter): Promise<ClipMoment[]>
  traceClipWindow(clip: ClipWindowRecord): void
  currentSession(isShown?: GameFilter): GameSession | undefined
  currentMatch(isShown?: GameFilter): CurrentMatch | undefined
  currentUgc(isShown?: GameFilter): ClipExperience | undefined
  isFreePlay(owGameId: string): boolean
  /** Undefined until the platform has answered. */
  supportedGameIds(): ReadonlySet<string> | undefined
}

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))

/**
 * Accepts a number or text that is a whole positive id of at most 19 digits without a leading
 * zero: ' 123456 ' gives '123456', while '0' and '12a' give undefined.
 */
function experienceOf(value: unknown): ClipExperience | undefined {
  const id = typeof value === 'number' || typeof value === 'string' ? String(value).trim() : ''
  return /^[1-9]\d{0,18}$/.test(id) ? { platform: 'ROBLOX', platformExperienceId: id } : undefined
}

/** Undefined when there is nothing to listen to. */
export function startGepService(options: GepServiceOptions): GepService | undefined {
  const { packages, versions, userData, appVersion, isPackaged, isStagingChannel } = options
  const replay = openGepReplay({
    file: process.env['KESTOVA_GEP_REPLAY'],
    isPackaged,
    isStagingChannel,
    readFile: (path) => readFileSync(path, 'utf8'),
  })
  if (!replay && !packages) return undefined

  /** A recorded match counts as the events of whatever game is running. */
  const playedGame = () => (!replay && options.findPlayedGame?.()) || anyGame

  const ring = createGepMomentRing(options.leastKills)
  const diagnostics = openGepDiagnostics({ userData, appVersion, versions })
  const gepVersion = () => versions.packageVersion('gep')
  const sessions = createGepSessionTracker()
  const polls = createFeaturePolls()

  let stopped = false
  let detach: (() => void) | undefined
  // Keyed by game id and kept in order of detection, which currentSession depends on.
  const running = new Map<string, GameSession>()
  // One slot for all games, so its owner is kept beside it and compared before the value is given
  // out.
  let experience: { owGameId: string; value: ClipExperience } | undefined
  let supported: ReadonlySet<string> | undefined
  // Set just while the tracker handles an arrival. It gives the tracker's callbacks the time and
  // number of the arrival that caused them.
  let arrivalInWork: (ToldArrival & { seq: number }) | undefined

  const tracker = createMatchOutcomeTracker({
    // The burst order may hand an arrival on later than it came, so its own time is used. Outside
    // an arrival, as at a game's exit, the clock is read.
    now: () => arrivalInWork?.atMs ?? Date.now(),
    onMode: sessions.mode,
    onKillDiscarded(owGameId) {
      sessions.killDiscarded(owGameId)
      console.log('[gep] kill reported while dead: a teammate’s, not recorded')
    },
    recordRoundOver: (owGameId, round) => options.onRoundOver?.(owGameId, round),
    recordMoment(owGameId, moment) {
      const { category, atMs } = moment
      console.log(`[gep] moment recorded: ${category}`)
      const leadMs = detectionLeadMs(owGameId)
      // A game reports a moment some time after it happened. The ring gets the earlier time:
      // reported at 10,000 with a lead of 400, it is stored at 9,600. The listener below gets the
      // time as reported.
      ring.add({ ...moment, owGameId, atMs: atMs - leadMs })
      const marker = markerCategoryOf(category)
      // The trace takes markers with a category of their own. The number 0 marks a moment that no
      // arrival caused.
      if (marker && marker !== 'custom')
        diagnostics.marker({ seq: arrivalInWork?.seq ?? 0, owGameId, category: marker, leadMs })
      sessions.moment(owGameId, category)
      // The ring keeps moments of all followed games, since a clip may choose its game later. The
      // listener hears about the played one alone.
      if (playedGame()(owGameId)) options.onMoment?.(owGameId, moment)
    },
    recordWinVerdict({ owGameId, boundary, kind, reason, outcomeLeadMs }) {
      sessions.winVerdict(owGameId, kind, outcomeLeadMs)
      console.log(`[gep] win ${boundary} (${owGameId}): ${kind === 'recorded' ? 'RECORDED' : ''} — ${reason}`)
    },
  })

  // An error in the tracker ends here, so one bad arrival does not stop those behind it. The
  // finally matters too: a leftover arrival would lend its old time and number to later calls.
  const inOrder = createBurstOrder<ToldArrival & { seq: number }>((told) => {
    const { owGameId, isEvent, scope, key, value } = told
    arrivalInWork = told
    try {
      if (isEvent) tracker.event(owGameId, scope, key, value)
      else tracker.info(owGameId, scope, key, value)
    } catch (error) {
      console.warn(`[gep] ${isEvent ? 'event' : 'info'} handling failed`, error)
    } finally {
      arrivalInWork = undefined
    }
  })

  function noteExperience(owGameId: string, { scope, key, value }: Arrival) {
    // The catalogue's spelling of scope and key may vary, so both are normalised before they are
    // compared.
    if (!HAS_EXPERIENCES.has(owGameId)) return
    if (normaliseKey(scope) !== 'matchinfo' || normaliseKey(key) !== 'universeid') return
    const played = experienceOf(value)
    // An id that cannot be read clears the slot, rather than leaving the experience played before.
    experience = played && { owGameId, value: played }
  }

  const onArrival =
    (channel: Channel) =>
    (...details: GameEventEvents[Channel]) => {
      const [, gameId, payload] = details
      // Brings a number and its text form to the same key, which the maps here need.
      const owGameId = String(Number(gameId))
      const isEvent = channel === 'new-game-event'
      // Handed over before parsing, so that diagnostics also see payloads that turn out
      // unreadable.
      diagnostics.payload(channel, owGameId, payload)
      const arrival = parseArrival(channel, payload)
      if (!arrival) {
        diagnostics.unreadable(channel, owGameId, details)
        sessions.unparsed(owGameId)
        return
      }
      if (isEvent) sessions.event(owGameId)
      else sessions.info(owGameId)
      const seq = diagnostics.arrival(channel, owGameId, arrival)
      // Stamped on arrival, before the burst order can hold it back.
      inOrder.add({ ...arrival, owGameId, isEvent, atMs: Date.now(), seq })
      if (!isEvent) noteExperience(owGameId, arrival)
    }

  // Starting a poll cancels an earlier one for the same game, so a game detected twice does not
  // have two retry loops. finish() runs in every case and leaves a newer poll alone.
  async function acquireFeatures(gep: GameEventPackage, gameId: number) {
    const poll = polls.start(gameId)
    const owGameId = String(gameId)
    try {
      await registerGepFeatures(diagnostics.withLoggedCalls(gep), {
        gameId,
        isCancelled: () => stopped || poll.isCancelled(),
        wait,
        report(outcome) {
          // A cancelled run may not overwrite what the one after it found out.
          if (outcome.status !== 'cancelled') sessions.features(owGameId, outcome)
          // Diagnostics are told of cancelled runs as well.
          diagnostics.features(owGameId, outcome)
        },
      })
    } catch (error) {
      console.warn('[gep] feature acquisition stopped early', error)
    } finally {
      poll.finish()
    }
  }

  function onDetected(gep: GameEventPackage, event: { enable(): void }, gameId: number, name?: string) {
    const owGameId = String(Number(gameId))
    const isSupported = !isIgnoredGame(owGameId)
    const version = gepVersion()
    console.log(`[gep] game-detected id=${owGameId} supported=${isSupported} gep=${version ?? 'unknown'}`)
    diagnostics.gameDetected(owGameId, isSupported, name)
    // An ignored game is logged but never enabled, and it gets no session.
    if (!isSupported) return
    try {
      event.enable()
    } catch (error) {
      console.warn('[gep] enable failed', error)
    }
    tracker.gameDetected(owGameId)
    sessions.start(owGameId, name || undefined, version)
    const handles = measuredHandles(owGameId)
    const startedAt = new Date().toISOString()
    running.delete(owGameId) // so that it comes last
    running.set(owGameId, { id: randomUUID(), startedAt, owGameId, ...(handles && { handles }) })
    // Not awaited: the retries can take seconds, and the session has to exist in the meantime.
    void acquireFeatures(gep, Number(gameId))
  }

  // Ends a game in a fixed order. Held arrivals are flushed first, so that they still reach the
  // tracker and the figures of this session. The listeners are called before the entry leaves the
  // running map, so currentSession can still name the game during those calls.
  function onExit(gameId: number) {
    const owGameId = String(Number(gameId))
    console.log(`[gep] game-exit id=${owGameId}`)
    diagnostics.gameExit(owGameId)
    polls.end(Number(gameId))
    inOrder.flush(owGameId)
    tracker.gameExit(owGameId)
    options.onGameExit?.(owGameId)
    const summary = sessions.end(owGameId)
    // There is no summary for a game without a session, such as an ignored one.
    if (summary) options.onSessionSummary?.(summary)
    running.delete(owGameId)
    if (experience?.owGameId === owGameId) experience = undefined
  }

  function onElevated(gameId: number) {
    const owGameId = String(Number(gameId))
    console.warn(
      `[gep] game ${owGameId} runs as administrator — GEP sends nothing for it unless Kestova runs as administrator too`,
    )
    diagnostics.elevated(owGameId)
    // Built on the spot, because such a game may never have been detected and so has no session to
    // end.
    if (!isIgnoredGame(owGameId)) options.onSessionSummary?.(elevatedSession(owGameId, gepVersion()))
  }

  function onError(gameId: number, error: unknown) {
    const owGameId = String(Number(gameId))
    const text =
      error instanceof Error ? error.message : typeof error === 'string' ? redact(error) : logText(redact(error))
    console.warn(`[gep] GEP reported an error for game ${owGameId}: ${text}`)
    diagnostics.error(owGameId, error)
    sessions.error(owGameId)
  }

  // Runs beside the listeners. If the call fails, the set stays undefined, which reads as not
  // answered yet.
  async function askSupportedGames(gep: GameEventPackage) {
    try {
      supported = new Set((await gep.getSupportedGames()).map(({ id }) => String(id)))
      console.log(`[gep] GEP supports ${supported.size} game(s) here`)
    } catch (error) {
      console.warn('[gep] getSupportedGames failed', error)
    }
  }

  function attach(gep: GameEventPackage) {
    console.log('[gep] attached to the GEP package')
    const tap = diagnostics.tap(gep)
    const removals: (() => void)[] = []
    // Assigned before the first listener is added, so stop() can remove those already in place if
    // a later step throws. It also tells onReady that a package is attached.
    detach = () => {
      for (const remove of removals) remove()
      tap?.untap()
    }
    void askSupportedGames(gep)

    function listen<Name extends keyof GameEventEvents>(
      name: Name,
      listener: (...details: GameEventEvents[Name]) => void,
    ) {
      // With a tap, its wrapped listener is registered in place of the plain one. Removal needs
      // that same function, so it is the one kept.
      const heard = tap?.listen(name, listener) ?? listener
      gep.on(name, heard)
      removals.push(() => gep.removeListener(name, heard))
    }
    listen('game-detected', (event, gameId, name) => onDetected(gep, event, gameId, name))
    listen('game-exit', (_, gameId) => onExit(gameId))
    listen('elevated-privileges-required', (_, gameId) => onElevated(gameId))
    listen('error', (_, gameId, error) => onError(gameId, error))
    listen('new-info-update', onArrival('new-info-update'))
    listen('new-game-event', onArrival('new-game-event'))
  }

  function tryAttach(gep: GameEventPackage) {
    try {
      attach(gep)
    } catch (error) {
      console.warn('[gep] failed to attach to the GEP package', error)
    }
  }

  const onReady = (_: object, name: string) => {
    // Other packages announce themselves here too, and the event may come again; a second
    // attachment would count each arrival twice.
    if (name === 'gep' && packages?.gep && !stopped && !detach) tryAttach(packages.gep)
  }
  // A replay takes precedence over the real package. It starts after the listeners are attached,
  // or its first events would go unheard.
  if (replay) {
    tryAttach(replay)
    replay.start()
  } else if (packages?.gep) tryAttach(packages.gep)
  else packages?.on('ready', onReady)

  // The latest detected of the games that the filter accepts, or undefined when none is.
  const currentSession = (isShown = anyGame) => [...running.values()].findLast(({ owGameId }) => isShown(owGameId))

  return {
    playedGame,
    // Drops held arrivals and ends sessions without a summary. The flag comes first, since running
    // feature requests read it. Listeners are detached before diagnostics are closed, so nothing
    // more arrives for them.
    stop() {
      stopped = true
      inOrder.clear()
      polls.endAll()
      replay?.stop()
      packages?.removeListener('ready', onReady)
      detach?.()
      diagnostics.close()
      running.clear()
      experience = undefined
    },
    async collectClipMoments(startMs, endMs, isShown) {
      // Waits for the slowest of the running games. If the clip ends at 10,000, its events are
      // known after 1,500 and it is now 10,200, the wait is 1,300 ms. With no game running the
      // maximum is -Infinity, so there is no wait.
      const lateMs = endMs + Math.max(...[...running.keys()].map(knownAfterMs)) - Date.now()
      if (lateMs > 0) await wait(lateMs)
      // Read after the wait, so that moments which came in meanwhile are included.
      const moments = ring.within(startMs, endMs, isShown)
      const seconds = Math.max(0, endMs - startMs) / 1000
      console.log(`[gep] collected ${moments.length} moment(s) for the clip's ${seconds.toFixed(2)}s window`)
      return moments
    },
    traceClipWindow: diagnostics.clipWindow,
    currentSession,
    currentMatch(isShown) {
      const session = currentSession(isShown)
      return session && tracker.currentMatch(session.owGameId)
    },
    // The experience may belong to another running game than the one shown; then there is no
    // answer.
    currentUgc: (isShown) =>
      experience && experience.owGameId === currentSession(isShown)?.owGameId ? experience.value : undefined,
    isFreePlay: tracker.isFreePlay,
    supportedGameIds: () => supported,
  }
}
