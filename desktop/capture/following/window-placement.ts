import type { GameWindowInfo, WindowInfo } from '../../platform/sidecar-protocol.ts'
import type { AppWindow, Display, Rectangle, Windows } from '../../runtime/runtime.ts'
import { fittedInto } from '../../runtime/windows/places.ts'
import type { ForegroundWindow } from './game-monitor.ts'
import type { GameProcess } from './game-process.ts'

/** How many polls in a row must find the game on a new screen before the window follows. */
const STEADY_POLLS = 2
/** To count the screens, the browser has to open a page. That is too much to do on each poll beside a running game. */
const RECOUNT_MS = 60_000

/** The screen that a game is on: its name, and its corner. */
export interface Origin {
  device: string
  left: number
  top: number
}

/** Where the window stood before it made room for a game. */
type RememberedPlacement = { bounds?: Rectangle }

export interface PlacementSituation {
  inGame: boolean
  /** Neither maximised nor full screen. */
  movable: boolean
  displays: readonly Display[]
  origin: Origin | undefined
  bounds: Rectangle
  remembered: RememberedPlacement | undefined
}

export interface PlacementPlan {
  bounds?: Rectangle
  remember?: RememberedPlacement
  forget: boolean
  show: boolean
  raise: boolean
  unminimize: boolean
}

const NO_PLAN: PlacementPlan = { forget: false, show: false, raise: false, unminimize: false }

const contains = ({ x, y, width, height }: Rectangle, left: number, top: number) =>
  left >= x && left < x + width && top >= y && top < y + height

function overlap(a: Rectangle, b: Rectangle) {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  return width > 0 && height > 0 ? width * height : 0
}

/** Where the main window goes when a game takes its screen, and where it goes back to afterwards. */
export function planPlacement(situation: PlacementSituation): PlacementPlan {
  const { inGame, movable, displays, origin, bounds, remembered } = situation
  if (!inGame) {
    if (!remembered) return NO_PLAN
    const earlier = remembered.bounds
    const fits = movable && earlier && displays.some((display) => overlap(display.bounds, earlier) > 0)
    return { forget: true, show: true, raise: true, unminimize: Boolean(fits), ...(fits && { bounds: earlier }) }
  }

  // Compares names first: on scaled screens, the corner and the bounds are in different units.
  const game =
    displays.find((display) => display.name === origin?.device) ??
    displays.find((display) => origin && contains(display.bounds, origin.left, origin.top))
  const others = displays.filter((display) => display !== game)
  const target = others.find((display) => !display.primary) ?? others[0]
  if (!game || !target) return NO_PLAN

  const [home] = displays.toSorted((a, b) => overlap(b.bounds, bounds) - overlap(a.bounds, bounds))
  if (home === target) return { ...NO_PLAN, remember: remembered ?? {}, show: true, raise: true }
  if (!movable) return NO_PLAN
  return {
    ...NO_PLAN,
    bounds: fittedInto(target.workArea, bounds),
    remember: remembered ?? { bounds },
    show: true,
    raise: true,
  }
}

function originOf(window: Partial<WindowInfo>): Origin | undefined {
  const own = { device: window.windowMonitorDevice, left: window.windowMonitorLeft, top: window.windowMonitorTop }
  const screen = { device: window.monitorDevice, left: window.monitorLeft, top: window.monitorTop }
  const { device = '', left = 0, top = 0 } = own.device || own.left || own.top ? own : screen
  return device.trim() || left || top ? { device, left, top } : undefined
}

/** Follows the game's screen from poll to poll. */
export interface PlacementController {
  poll(foreground: ForegroundWindow): Promise<void>
  reset(): void
}

export function createPlacementController({
  canPlace,
  locate,
  place,
}: {
  canPlace: () => Promise<boolean>
  locate: (foreground: ForegroundWindow) => Promise<Origin | undefined>
  place: (origin: Origin) => Promise<void>
}): PlacementController {
  let polling = false
  let placedFor: string | undefined
  let candidate: { key: string; polls: number } | undefined

  async function follow(foreground: ForegroundWindow) {
    if (!(await canPlace())) return
    const origin = await locate(foreground)
    const key = origin && `${origin.device} ${origin.left} ${origin.top}`
    if (!key || key === placedFor) {
      candidate = undefined
      return
    }
    candidate = { key, polls: candidate?.key === key ? candidate.polls + 1 : 1 }
    if (placedFor !== undefined && candidate.polls < STEADY_POLLS) return
    candidate = undefined
    placedFor = key
    try {
      await place(origin)
    } catch {
      placedFor = undefined // the next poll tries again; the window stays where it is
    }
  }

  return {
    async poll(foreground) {
      if (polling) return
      polling = true
      await follow(foreground).finally(() => {
        polling = false
      })
    },
    reset() {
      placedFor = undefined
      candidate = undefined
    },
  }
}

/** Moves the main window to another screen while a game plays, and back. */
export interface WindowPlacement {
  poll(foreground: ForegroundWindow): Promise<void>
  /** Forgets the game's screen and puts the window back. */
  undo(): Promise<void>
}

export function createWindowPlacement({
  windows,
  mainWindow,
  isEnabled,
  isQuitting,
  activeGame,
  findGameWindow,
}: {
  windows: Pick<Windows, 'displays'>
  /** Opens the main window without showing it if it is absent. */
  mainWindow: () => AppWindow
  isEnabled: () => boolean
  isQuitting: () => boolean
  activeGame: () => GameProcess | undefined
  findGameWindow: (game: GameProcess) => Promise<GameWindowInfo>
}): WindowPlacement {
  let remembered: RememberedPlacement | undefined
  let counted = { screens: 0, at: -Infinity }

  async function hasOtherScreen() {
    const now = performance.now()
    if (now - counted.at > RECOUNT_MS) {
      // Without a browser nobody knows them, and there is no window to move.
      const screens = await windows.displays().catch(() => [])
      counted = { screens: screens.length, at: now }
    }
    return counted.screens > 1
  }

  async function move({ inGame, origin }: { inGame: boolean; origin?: Origin }) {
    if (isQuitting() || (inGame ? !isEnabled() : !remembered)) return
    const window = mainWindow()
    const movable = !window.isMaximized && !window.isFullScreen
    const displays = await windows.displays()
    const plan = planPlacement({ inGame, movable, displays, origin, bounds: window.bounds, remembered })
    if (plan.forget) remembered = undefined
    if (plan.remember) remembered = plan.remember
    if (plan.show) {
      if (plan.unminimize && window.isMinimized) await window.restore()
      else await window.show({ focus: false })
    }
    if (plan.bounds) await window.setBounds(plan.bounds)
    if (plan.raise) await window.raise()
  }

  async function locate(foreground: ForegroundWindow) {
    const game = activeGame()
    const window = game && (await findGameWindow(game).catch(() => undefined))
    if (window?.found) return originOf(window)
    return foreground.isGame ? originOf(foreground) : undefined
  }

  const controller = createPlacementController({
    canPlace: async () => !isQuitting() && isEnabled() && hasOtherScreen(),
    locate,
    place: (origin) => move({ inGame: true, origin }),
  })

  return {
    poll: controller.poll,
    async undo() {
      controller.reset()
      await move({ inGame: false })
    },
  }
}
