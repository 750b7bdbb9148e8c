import type { WindowOptions } from '../../runtime.ts'
import { createShapeMotion } from '../shape-motion.ts'
import { soon } from '../soon.ts'
import type { WindowFrame, WindowFrames } from '../window-frame.ts'
import type { X11Connection } from './x11-connection.ts'

const REMOVE = 0
const ADD = 1
const FROM_APPLICATION = 1
const FROM_USER = 2
const ABOVE = 0
const NO_DECORATIONS = [2, 0, 0, 0, 0]
const INPUT_HINT = 1

/** The browser names a window after the address that it was opened with. */
const windowName = (address: string) => {
  const { hostname, pathname } = new URL(address)
  return `${hostname}_${pathname}`.replaceAll('/', '_')
}

const managedWindows = (x11: X11Connection) => x11.numbers(x11.root, '_NET_CLIENT_LIST')

const hasState = async (x11: X11Connection, window: number, state: string) =>
  (await x11.numbers(window, '_NET_WM_STATE')).includes(await x11.atom(`_NET_WM_STATE_${state}`))

/** Until then it is a window of the screen itself. */
async function isManaged(x11: X11Connection, window: number) {
  const isListed = (await managedWindows(x11)).includes(window)
  return isListed || (await x11.property(x11.root, '_NET_SUPPORTING_WM_CHECK')).length === 0
}

async function findWindow(x11: X11Connection, name: string) {
  const windows = [...(await x11.children(x11.root)), ...(await managedWindows(x11))]
  const classes = await Promise.all(windows.map((window) => x11.property(window, 'WM_CLASS')))
  return windows[classes.findIndex((value) => value.toString().split('\0')[0] === name)]
}

/**
 * Takes the window away from the window manager. Only such windows can lie over a full-screen game, and they leave the
 * focus with the game.
 */
async function liftOverGames(x11: X11Connection, window: number, place: 'top' | 'bottom') {
  x11.setMapped(window, false)
  await soon(async () => (await x11.parent(window)) === x11.root)
  x11.setUnmanaged(window)
  x11.restack(window, place)
  x11.setMapped(window, true)
}

const changeState = async (x11: X11Connection, window: number, change: number, state: string) =>
  x11.askManager(window, '_NET_WM_STATE', [change, await x11.atom(`_NET_WM_STATE_${state}`), 0, FROM_APPLICATION])

const addState = async (x11: X11Connection, window: number, ...states: string[]) => {
  for (const state of states) await changeState(x11, window, ADD, state)
}

const liesOverGames = ({ alwaysOnTop, focusable }: WindowOptions) => alwaysOnTop === true && focusable === false

function frameOf(x11: X11Connection, window: number, options: WindowOptions): WindowFrame {
  const { shape, passThrough, alwaysOnTop } = options
  const motion = createShapeMotion(cut)

  async function cut() {
    if (shape) await x11.setShape(window, 'seen', shape(motion.share()))
    if (passThrough) await x11.setShape(window, 'touched', [])
  }

  return {
    shape: cut,
    async appear(steps) {
      if (!shape || motion.isLeaving()) return
      if (liesOverGames(options)) x11.restack(window, 'top')
      else {
        await changeState(x11, window, REMOVE, 'BELOW')
        if (alwaysOnTop) await addState(x11, window, 'ABOVE')
      }
      await motion.appear(steps)
    },
    vanish: motion.vanish,
    async list(isListed) {
      for (const place of ['TASKBAR', 'PAGER']) await changeState(x11, window, isListed ? REMOVE : ADD, `SKIP_${place}`)
    },
    fillScreen: () => addState(x11, window, 'FULLSCREEN'),
    async raise() {
      if (liesOverGames(options)) x11.restack(window, 'top')
      else await x11.askManager(window, '_NET_RESTACK_WINDOW', [FROM_USER, 0, ABOVE])
    },
  }
}

export function createX11Frames(x11: X11Connection): WindowFrames {
  return {
    canTakeOff: true,
    async dress(address, options, arrival) {
      const { backgroundColor, frameless, alwaysOnTop, skipTaskbar, focusable } = options
      const window = await soon(() => findWindow(x11, windowName(address)), arrival)
      if (window === undefined) return undefined
      const frame = frameOf(x11, window, options)
      await frame.shape()
      if (options.shape) x11.setBackground(window, undefined)
      else if (backgroundColor) x11.setBackground(window, Number.parseInt(backgroundColor.slice(1), 16))
      // In time before it shows: the manager would otherwise give it the keyboard for a moment.
      if (focusable === false)
        await x11.setProperty(window, 'WM_HINTS', 'WM_HINTS', [INPUT_HINT, 0, 0, 0, 0, 0, 0, 0, 0])

      await soon(() => isManaged(x11, window), arrival)
      // The browser writes these too, just before it shows the window.
      if (frameless) await x11.setProperty(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', NO_DECORATIONS)
      // When the browser resizes the window, its shape is lost for a moment. So it is raised above others only
      // afterwards.
      if (liesOverGames(options)) await liftOverGames(x11, window, options.shape ? 'bottom' : 'top')
      else if (options.shape) await addState(x11, window, 'BELOW')
      else if (alwaysOnTop) await addState(x11, window, 'ABOVE')
      if (skipTaskbar) await frame.list(false)
      return frame
    },
    async holdFocus() {
      const [window = 0] = await x11.numbers(x11.root, '_NET_ACTIVE_WINDOW')
      return async () => {
        // One that was minimised meanwhile would come back for it.
        if (window === 0 || (await hasState(x11, window, 'HIDDEN'))) return
        await x11.askManager(window, '_NET_ACTIVE_WINDOW', [FROM_USER, 0, 0])
      }
    },
  }
}
