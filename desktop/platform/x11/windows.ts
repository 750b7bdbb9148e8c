import { connectX11, type X11Connection } from '../../runtime/windows/x11-connection.ts'

export interface DesktopWindow {
  id: number
  pid: number | undefined
  title: string
  fullscreen: boolean
  minimized: boolean
  /** The content without the frame, on the whole desktop. */
  left: number
  top: number
  width: number
  height: number
}

let connecting: Promise<X11Connection | undefined> | undefined

async function connection(): Promise<X11Connection> {
  connecting ??= connectX11()
  const server = await connecting
  if (server) return server
  connecting = undefined
  throw new Error('no X server answers')
}

/** The programs' windows, the one on top first. */
export async function listWindows(): Promise<readonly { id: number; pid: number | undefined }[]> {
  const server = await connection()
  const stacked = numbers(await server.property(server.root, '_NET_CLIENT_LIST_STACKING'))
  return Promise.all(stacked.toReversed().map(async (id) => ({ id, pid: await ownerOf(server, id) })))
}

/** The window that has the keyboard. */
export async function activeWindow(): Promise<DesktopWindow | undefined> {
  const server = await connection()
  const [id] = numbers(await server.property(server.root, '_NET_ACTIVE_WINDOW'))
  return id ? readWindow(id) : undefined
}

/** Undefined when there is no such window any more. */
export async function readWindow(id: number): Promise<DesktopWindow | undefined> {
  const server = await connection()
  const [place, pid, title, plainTitle, state, fullscreen, hidden] = await Promise.all([
    server.place(id),
    ownerOf(server, id),
    server.property(id, '_NET_WM_NAME'),
    server.property(id, 'WM_NAME'),
    server.property(id, '_NET_WM_STATE').then(numbers),
    server.atom('_NET_WM_STATE_FULLSCREEN'),
    server.atom('_NET_WM_STATE_HIDDEN'),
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

/**
 * Lets the whole of a window be recorded, also what others cover or what lies off the screen. Answers how to end that;
 * undefined where the server cannot do it.
 */
export async function keepWindowPicture(id: number): Promise<(() => void) | undefined> {
  const server = await connection()
  if (!(await server.keepPicture(id))) return undefined
  return () => void server.letPictureGo(id)
}

export async function focusWindow(id: number): Promise<void> {
  const FROM_A_PAGER = 2 // a program may not take the keyboard by itself, the user's tools may
  await (await connection()).askManager(id, '_NET_ACTIVE_WINDOW', [FROM_A_PAGER, 0, 0])
}

const ownerOf = async (server: X11Connection, id: number) =>
  numbers(await server.property(id, '_NET_WM_PID'))[0] || undefined

const numbers = (property: Buffer) =>
  Array.from({ length: Math.floor(property.length / 4) }, (_, index) => property.readUInt32LE(index * 4))
