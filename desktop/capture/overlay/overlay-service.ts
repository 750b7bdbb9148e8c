/*
 * Follows the running game through the events of the overlay package and offers what depends on
 * it: the game's details, its frame and the banner drawn into it. The launch and injection
 * handlers pass their reports through `noteGame`, which merges them into `active` and decides
 * whether another game has taken over; `onExit` clears that state. The options' callbacks tell the
 * rest of the program about these changes. Frames and banners need an injected game, and without
 * one the methods answer undefined or `unavailable`. The package may arrive after the start, so
 * the handlers are attached either at once or on `ready`.
 */
import { defined } from '../../../shared/defined.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { OverlayEvents, OverlayGameInfo, OverlayPackage, PackageSet } from '../../platform/game-platform.ts'
import type { Frame } from '../../platform/sidecar-protocol.ts'
import type { GameFilter } from '../events/moment-ring.ts'
import { gameKeyOf, type GameProcess } from '../following/game-process.ts'
import type { BannerQuery } from './banner-query.ts'
import { createFrameTaker } from './game-frame.ts'
import { type BannerOutcome, createInGameBanner } from './in-game-banner.ts'
import { describeGame, exclusionOf, isLauncher, mayBeSameProcess, numbersOf, processOf } from './running-game.ts'

const GAME_ENTER_MS = 4_000

/** What the platform's overlay knows of the running game, and what it can draw into it. */
export interface OverlayService {
  isGameInjected(): boolean
  isGameDetected(): boolean
  getActiveGameName(): string | undefined
  getActiveGameProcess(): GameProcess | undefined
  getActiveGamePath(): string | undefined
  /** A filter that accepts the events of the active game. If its number isn't known, it accepts all. */
  activeGameFilter(): GameFilter
  /** The game runs with more rights than this program: neither keys nor pictures get through. */
  isElevationBlocked(): boolean
  getElevationBlockedGame(): string | null
  /** The game's own frame; nothing when it cannot be had. */
  takeScreenshot(): Promise<Frame | undefined>
  showBanner(query: BannerQuery): Promise<BannerOutcome>
  /** True when one was open. */
  closeBanner(): boolean
  stop(): void
}

export interface OverlayServiceOptions {
  /** Missing outside the game platform. */
  packages: PackageSet | undefined
  /** The file of the banner's page. */
  bannerPage: string
  tempFolder: string
  ffmpegPath: () => string | undefined
  developerTools: boolean
  /** The overlay is ready in a game. */
  onGameEnter(): void
  /** Another game is about to count as the active one. */
  beforeGameChange(): void
  onActiveGameChanged(): void
  /** The game that runs became known. */
  onGameIdentified(): void
  onGameExit(): void
  onElevationBlocked(game?: string): void
}

export function startOverlayService(options: OverlayServiceOptions): OverlayService | undefined {
  const { packages, bannerPage, tempFolder, ffmpegPath, developerTools } = options
  if (!packages) return undefined
  const banner = createInGameBanner({ page: bannerPage, developerTools })
  const takeFrame = createFrameTaker({ tempFolder, ffmpegPath })

  let overlay: OverlayPackage | undefined
  let hasStopped = false
  let active: { name?: string; path?: string; process?: GameProcess; numbers?: readonly number[] } = {}
  let isInjected = false
  let isDetected = false
  // An object rather than a bare name, so that a game without a name still counts as elevated.
  let elevated: { game: string | undefined } | undefined
  /** The games for which `onGameEnter` was called, so that switching between two doesn't call it again. */
  const entered = new Set<string | undefined>()
  let enterTimer: NodeJS.Timeout | undefined

  function forgetGame() {
    clearTimeout(enterTimer)
    entered.clear()
    active = {}
    isInjected = false
    isDetected = false
    elevated = undefined
  }

  function noteGame(game: OverlayGameInfo, { injected }: { injected?: boolean } = {}) {
    const before = gameKeyOf(active.process)
    const found = processOf(game)
    // A report that yields no key keeps the current one and so counts as news of the same game.
    const now = gameKeyOf(found) ?? before
    const isOther = now !== before
    // Called before `active` changes, so that the callback can still read the old game from the
    // service.
    if (isOther && before !== undefined) options.beforeGameChange()
    // Details missing from a report are filled from earlier ones, but only within the same game;
    // otherwise the new game could carry the old one's name or path.
    const known = isOther ? {} : active
    const process = found ?? known.process
    const path = game.processInfo?.fullPath || known.path
    const name = game.name || known.name
    // A game with id 5 gives 5 and 0, the second being the id without its last digit. A report
    // without usable ids leaves the known numbers in place.
    const told = numbersOf(game)
    const numbers = told.length > 0 ? told : known.numbers
    active = defined({ name, path, process, numbers })
    isDetected = true
    // An injection report sets this either way. A launch report says nothing about it, so a
    // repeated launch of the same game leaves the flag alone.
    if (injected !== undefined) isInjected = injected
    else if (isOther) isInjected = false // the overlay is in the game before

    if (!isOther) return
    // The first game with a key is identified, not changed: there is no earlier game to finish, so
    // `onActiveGameChanged` stays out of it.
    if (before === undefined) {
      options.onGameIdentified()
      return
    }
    console.log('[overlay] active game changed — re-arming the recorder')
    elevated = undefined
    options.onActiveGameChanged()
  }

  function onLaunched(launch: OverlayEvents['game-launched'][0], game: OverlayGameInfo) {
    const described = describeGame(game)
    if (isLauncher(game)) {
      console.log(`[overlay] game-launched ${described} — launcher, not injecting`)
      return
    }
    // Noted before the exclusion is looked at, so that a game the overlay stays out of is still
    // detected and followed to its exit.
    noteGame(game)
    const exclusion = exclusionOf(game)
    // The answer is also the name of the method to call on the launch event.
    const answer = exclusion ? 'dismiss' : 'inject'
    try {
      launch[answer]()
      console.log(`[overlay] game-launched ${described} — ${exclusion ?? 'inject() requested'}`)
    } catch (error) {
      console.warn(`[overlay] ${answer} failed for ${described}`, error)
    }
  }

  function onInjected(game: OverlayGameInfo) {
    const described = describeGame(game)
    const isExcluded = exclusionOf(game) !== undefined
    // An excluded game that was injected all the same counts as not injected, which keeps banners
    // and screenshots away from it.
    noteGame(game, { injected: !isExcluded })
    if (isExcluded) {
      console.warn(`[overlay] game-injected ${described} DESPITE dismiss() — not showing the injected banner`)
      return
    }
    console.log(`[overlay] game-injected ${described} — injected banner available`)
    const key = gameKeyOf(active.process)
    // Stops the wait of an earlier injection, whether of this game or another, so that one wait at
    // most is running.
    clearTimeout(enterTimer)
    if (entered.has(key)) return
    enterTimer = setTimeout(() => {
      // Within the four seconds another game may have launched, which sets the flag to false; then
      // this game isn't entered.
      if (!isInjected) return
      entered.add(key)
      options.onGameEnter()
    }, GAME_ENTER_MS)
  }

  function onExit(game: OverlayGameInfo, wasInjected: boolean) {
    // Exits of launchers and of surely different programs are ignored. If the two can't be
    // compared, the exit is taken to be the active game's.
    if (isLauncher(game) || !mayBeSameProcess(processOf(game), active.process)) return
    // Cleared before `onGameExit`, so that a callback asking the service finds no game any more.
    forgetGame()
    banner.close()
    console.log(`[overlay] game-exit ${describeGame(game)} (wasInjected=${wasInjected})`)
    options.onGameExit()
  }

  function onInjectionError(game: OverlayGameInfo, error: unknown) {
    console.warn(`[overlay] injection error for ${describeGame(game)}:`, error)
    const text = messageOf(error)
    // Reported once per game: the mark stays until another game becomes active or this one exits.
    // The text is matched in any case, so both `Elevated` and `elevated` count.
    if (elevated || !/elevat/i.test(text)) return
    const name = game.name || active.name
    elevated = { game: name }
    console.warn(`[overlay] ${name ?? 'the game'} is elevated — the capture hotkey and the overlay are both blocked`)
    options.onElevationBlocked(name)
  }

  function attach(arrived: OverlayPackage) {
    try {
      // Set first, because `onReady` takes a filled `overlay` as the sign that a package is
      // attached already.
      overlay = arrived
      // Has its own `try` so that a failed registration doesn't keep the listeners below from
      // being added.
      try {
        arrived.registerGames({ all: true })
        console.log('[overlay] attached — registered all games for detection')
      } catch (error) {
        console.warn('[overlay] registerGames failed', error)
      }
      arrived.on('game-launched', onLaunched)
      arrived.on('game-injected', onInjected)
      arrived.on('game-exit', onExit)
      arrived.on('game-injection-error', onInjectionError)
    } catch (error) {
      console.error('[overlay] failed to attach to the overlay package', error)
    }
  }

  function onReady(_event: unknown, name: string) {
    if (name === 'overlay' && !overlay && !hasStopped && packages?.overlay) attach(packages.overlay)
  }

  if (packages.overlay) attach(packages.overlay)
  else packages.on('ready', onReady)

  return {
    isGameInjected: () => isInjected,
    isGameDetected: () => isDetected,
    getActiveGameName: () => active.name,
    getActiveGameProcess: () => active.process,
    getActiveGamePath: () => active.path,
    activeGameFilter() {
      // Taken when the filter is made, so a filter keeps judging by the game that was active then,
      // even after a change.
      const { numbers } = active
      return (owGameId) => !numbers || numbers.includes(Number(owGameId))
    },
    isElevationBlocked: () => elevated !== undefined,
    getElevationBlockedGame: () => elevated?.game ?? null,
    async takeScreenshot() {
      // Held in a constant because `stop` may clear `overlay` before the frame is written.
      const from = overlay
      if (!from?.takeScreenshot || !isInjected) return undefined
      return takeFrame(async (path) => from.takeScreenshot?.(path, 'jpg'))
    },
    async showBanner(query) {
      if (overlay && isInjected) return banner.show(overlay, query)
      console.log('[overlay] showBanner skipped (no injected game) — falling back to the window banner')
      return 'unavailable'
    },
    closeBanner: banner.close,
    stop() {
      // Keeps a late `ready` event from attaching the package again. The handlers below are
      // removed by the same function references they were added with.
      hasStopped = true
      banner.close()
      packages.removeListener('ready', onReady)
      overlay?.removeListener('game-launched', onLaunched)
      overlay?.removeListener('game-injected', onInjected)
      overlay?.removeListener('game-exit', onExit)
      overlay?.removeListener('game-injection-error', onInjectionError)
      overlay = undefined
      forgetGame()
    },
  }
}
