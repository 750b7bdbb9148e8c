/*
 * Answers questions about windows from the properties that the window manager keeps on the root
 * and on each window. What needs the connection goes through `server()`, while monitors come from
 * `xdpyinfo`. Ids from `list` or `foreground` lead to `read`, `focus` and `keepPicture`, and a
 * window's id and size lead through `x11grab` to arguments for ffmpeg.
 */
import type { DesktopWindows, PictureWay } from '../desktop.ts'
import type { X11Connection } from './x11-connection.ts'
import { createMonitorList } from './x11-monitors.ts'

const FROM_A_PAGER = 2 // a program may not take the keyboard by itself, the user's tools may

const x11grab: PictureWay = {
  name: 'x11grab',
  asksWindow: false,
  // The place is relative to the window that is grabbed, so it starts at 0,0 wherever the window
  // lies on the screen.
  pictureOf: async ({ id, width, height }) => ({ windowId: id, left: 0, top: 0, width, height }),
  inputOf({ windowId, left, top, width, height }, { frameRate, hidesPointer }) {
    const window = windowId === undefined ? [] : ['-window_id', String(windowId)]
    const options = ['-framerate', String(frameRate), '-draw_mouse', hidesPointer ? '0' : '1']
    const size = ['-video_size', `${width}x${height}`]
    // With `DISPLAY` at `:1`, left 10 and top 20 this gives `:1+10,20`.
    const place = `${process.env['DISPLAY'] ?? ':0'}+${left},${top}`
    // ffmpeg applies options to the input that follows them, so `-i` comes last.
    return [...options, '-f', 'x11grab', ...window, ...size, '-i', place]
  },
}

/** Without an X server every question fails. */
export function createX11Windows(connection: X11Connection | undefined): DesktopWindows {
  // Its callers are async, so the throw reaches them as a rejected promise.
  function server() {
    if (!connection) throw new Error('no X server answers')
    return connection
  }

  // A missing property and a pid of 0 both become undefined.
  const ownerOf = async (id: number) => (await server().numbers(id, '_NET_WM_PID'))[0] || undefined

  async function read(id: number) {
    const x11 = server()
    const [place, pid, title, plainTitle, state, fullscreen, hidden] = await Promise.all([
      x11.place(id),
      ownerOf(id),
      x11.property(id, '_NET_WM_NAME'),
      x11.property(id, 'WM_NAME'),
      x11.numbers(id, '_NET_WM_STATE'),
      x11.atom('_NET_WM_STATE_FULLSCREEN'),
      x11.atom('_NET_WM_STATE_HIDDEN'),
    ])
    if (!place) return undefined
    return {
      id,
      pid,
      title: (title.length > 0 ? title : plainTitle).toString(),
      fullscreen: state.includes(fullscreen),
      minimized: state.includes(hidden),
      ...place,
    }
  }

  return {
    read,
    async list() {
      const stacked = await server().numbers(server().root, '_NET_CLIENT_LIST_STACKING')
      // The manager lists windows from the bottom up; reversed, the topmost comes first.
      return Promise.all(stacked.toReversed().map(async (id) => ({ id, pid: await ownerOf(id) })))
    },
    async foreground() {
      const [id] = await server().numbers(server().root, '_NET_ACTIVE_WINDOW')
      // An id of 0 means that no window is active.
      return id ? read(id) : undefined
    },
    focus: async (id) => server().askManager(id, '_NET_ACTIVE_WINDOW', [FROM_A_PAGER, 0, 0]),
    monitors: createMonitorList(),
    isLocked: async () => false, // a lock is a window like any other here
    async keepPicture(id) {
      const x11 = server()
      return (await x11.keepPicture(id)) ? () => void x11.letPictureGo(id) : undefined
    },
    pictureWays: [x11grab],
  }
}
