/* oxlint-disable unicorn/consistent-function-scoping -- nothing outside the script's function is there in the page */

/**
 * The part of the bridge that runs inside the page, before any script of the page. Its source text is sent to the
 * browser, so it uses nothing but its arguments and what every page has.
 */

export interface ScriptMember {
  name: string
  family?: string | undefined
  channel: string
  kind: 'request' | 'event'
  fields?: readonly string[] | undefined
  /** How many arguments go over the channel. */
  count: number
  /** Stands in for a last argument that the caller left out. */
  missing?: string | undefined
}

export interface ScriptSetup {
  /** The name of the function by which the page sends messages to the host. */
  binding: string
  origins: readonly string[]
  /** The name of the page's object; without one the page gets no bridge. */
  object?: string | undefined
  constants: Readonly<Record<string, unknown>>
  members: readonly ScriptMember[]
  developerTools: boolean
  /** The window lacks the system's frame: the page's own edges resize it. */
  hasOwnEdges: boolean
}

/** Which edges are pulled, across and down; none when the whole window moves. */
export type Edges = readonly [-1 | 0 | 1, -1 | 0 | 1]

/** What the page tells the host. */
export type PageMessage =
  | { kind: 'request'; id: number; channel: string; args: unknown; picked?: number }
  | { kind: 'window'; focused: boolean; bounds: readonly [number, number, number, number] }
  /** How far the pointer has gone since the button went down. */
  | { kind: 'drag'; phase: 'begin' | 'move'; x: number; y: number; edges: Edges }
  | { kind: 'toggle-maximize' }
  | { kind: 'outside'; address: string }

/** What the host tells the page: an answer or an event, its value as JSON text or at an address of its own. */
export interface HostMessage {
  id?: number
  channel?: string
  error?: string
  json?: string | undefined
  address?: string
  hasBytes?: boolean
}

/* The few things of a page that the script uses; the host's code knows no page otherwise. */
interface PageElement {
  href?: string
  closest(selector: string): PageElement | null
  setPointerCapture(pointer: number): void
  parentElement: PageElement | null
}
interface PageEvent {
  target: PageElement
  key: string
  code: string
  button: number
  buttons: number
  pointerId: number
  clientX: number
  clientY: number
  screenX: number
  screenY: number
  ctrlKey: boolean
  shiftKey: boolean
  metaKey: boolean
  altKey: boolean
  defaultPrevented: boolean
  persisted: boolean
  preventDefault(): void
}
interface Page {
  [name: string]: unknown
  self: unknown
  top: unknown
  location: { origin: string }
  document: { hasFocus(): boolean; documentElement: { style: { cursor: string } } }
  screenX: number
  screenY: number
  outerWidth: number
  outerHeight: number
  innerWidth: number
  innerHeight: number
  devicePixelRatio: number
  screen: { availWidth: number; availHeight: number }
  addEventListener(name: string, listener: (event: PageEvent) => void, capture?: boolean): void
  getComputedStyle(element: PageElement): { getPropertyValue(name: string): string }
}

/** `local` are the members that work in the page alone. */
export function pageScript(setup: ScriptSetup, local: Readonly<Record<string, unknown>>) {
  const page = globalThis as unknown as Page
  const send = page[setup.binding] as ((text: string) => void) | undefined
  delete page[setup.binding]
  if (!send || page.self !== page.top || !setup.origins.includes(page.location.origin)) return

  // Kept, because the page's own scripts may replace them later.
  const { parse, stringify } = JSON
  const load = fetch.bind(globalThis)
  const decoder = new TextDecoder()

  const toBase64 = (bytes: Uint8Array) => {
    let text = ''
    for (let at = 0; at < bytes.length; at += 0x8000) {
      text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
    }
    return btoa(text)
  }
  const packBytes = (_key: string, value: unknown): unknown => {
    if (value instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(value)) }
    if (ArrayBuffer.isView(value)) {
      return { $bytes: toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) }
    }
    return value
  }
  const tell = (message: PageMessage) => send(stringify(message, packBytes))
  const unpackBytes = (_key: string, value: { $bytes?: unknown } | null) =>
    typeof value?.$bytes === 'string' ? Uint8Array.from(atob(value.$bytes), (char) => char.charCodeAt(0)) : value

  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, Set<{ call: (value?: unknown) => void }>>()
  const pickedFiles = new Map<number, unknown>()
  let lastId = 0

  const receive = async ({ id, channel, error, json, address, hasBytes }: HostMessage) => {
    const request = waiting.get(id ?? 0)
    waiting.delete(id ?? 0)
    pickedFiles.delete(id ?? 0)
    if (error !== undefined) {
      request?.reject(new Error(error))
      return
    }
    try {
      // `text()` is slow with the many megabytes of a large library, the more so with Japanese names.
      const text = address === undefined ? json : decoder.decode(await (await load(address)).arrayBuffer())
      const value = text === undefined ? undefined : parse(text, hasBytes ? unpackBytes : undefined)
      if (channel === undefined) request?.resolve(value)
      // One listener that fails must not keep the event from the others.
      else for (const { call } of listeners.get(channel) ?? []) queueMicrotask(() => call(value))
    } catch (failure) {
      request?.reject(failure as Error)
    }
  }

  const request =
    ({ channel, fields, count, missing }: ScriptMember) =>
    (...given: unknown[]) =>
      new Promise((resolve, reject) => {
        const args: unknown[] = given.slice(0, count)
        if (missing !== undefined && args.length === count - 1) args.push(missing)
        else if (missing !== undefined && args.length === count && args[count - 1] === undefined) {
          args[count - 1] = missing
        }
        const id = ++lastId
        const picked = typeof File === 'function' && args[0] instanceof File
        if (picked) {
          pickedFiles.set(id, args[0])
          args[0] = null
        }
        const values = fields ? Object.fromEntries(fields.map((field, at) => [field, args[at]])) : args
        waiting.set(id, { resolve, reject })
        tell({ kind: 'request', id, channel, args: values, ...(picked && { picked: id }) })
      })

  const subscribe =
    ({ channel }: ScriptMember) =>
    (call: (value?: unknown) => void) => {
      const listener = { call }
      const own = listeners.get(channel) ?? new Set()
      listeners.set(channel, own.add(listener))
      return () => {
        own.delete(listener)
      }
    }

  if (setup.object) {
    const api: Record<string, unknown> = { ...setup.constants, ...local }
    for (const member of setup.members) {
      const home = member.family ? ((api[member.family] ??= {}) as Record<string, unknown>) : api
      home[member.name] = member.kind === 'request' ? request(member) : subscribe(member)
    }
    for (const value of Object.values(api)) Object.freeze(value)
    Object.defineProperty(page, setup.object, { value: Object.freeze(api), enumerable: true })
  }

  // Reports the window's place and focus, which the browser doesn't tell the host.
  let last = ''
  const report = () => {
    const bounds = [page.screenX, page.screenY, page.outerWidth, page.outerHeight] as const
    const message = { kind: 'window', focused: page.document.hasFocus(), bounds } as const
    const text = stringify(message)
    if (text !== last) tell(message)
    last = text
  }
  // While a window is being hidden, the focus changes several times. Only the last state is reported.
  let settling = 0 as unknown as ReturnType<typeof setTimeout>
  const reportSoon = () => {
    clearTimeout(settling)
    settling = setTimeout(report, 30)
  }
  for (const name of ['focus', 'blur', 'resize', 'visibilitychange']) page.addEventListener(name, reportSoon)
  setInterval(report, 500)

  // A window without the system's frame is moved by the areas that its page marks with `app-region: drag`.
  const isDragArea = (element: PageElement | null): boolean => {
    for (let at = element; at; at = at.parentElement) {
      const region = page.getComputedStyle(at).getPropertyValue('app-region')
      if (region === 'no-drag') return false
      if (region === 'drag') return true
    }
    return false
  }
  // Its edges can be dragged: -1 is the left or upper one, 1 the right or lower one. Not in full screen: there, the
  // edges belong to the page, for instance to its scroll bar, and the upper one moves the window.
  const EDGE_PIXELS = 5
  const edgeAt = (place: number, length: number) => (place < EDGE_PIXELS ? -1 : place >= length - EDGE_PIXELS ? 1 : 0)
  const edgesAt = (event: PageEvent): Edges => {
    const fillsScreen = page.outerWidth >= page.screen.availWidth && page.outerHeight >= page.screen.availHeight
    if (!setup.hasOwnEdges || fillsScreen) return [0, 0]
    return [edgeAt(event.clientX, page.innerWidth), edgeAt(event.clientY, page.innerHeight)]
  }
  let drag: { x: number; y: number; edges: Edges } | undefined
  const pull = (phase: 'begin' | 'move', event: PageEvent) => {
    if (drag) tell({ kind: 'drag', phase, x: event.screenX - drag.x, y: event.screenY - drag.y, edges: drag.edges })
  }
  page.addEventListener('pointerdown', (event) => {
    const edges = edgesAt(event)
    if (event.button !== 0 || (edges.every((edge) => edge === 0) && !isDragArea(event.target))) return
    event.preventDefault()
    event.target.setPointerCapture(event.pointerId)
    drag = { x: event.screenX, y: event.screenY, edges }
    pull('begin', event)
  })
  page.addEventListener('pointermove', (event) => {
    // The page does not hear of the button's release when the desktop has moved the window.
    if (event.buttons === 0) drag = undefined
    if (drag) {
      pull('move', event)
      return
    }
    const [across, down] = edgesAt(event)
    const diagonal = across === down ? 'nwse-resize' : 'nesw-resize'
    page.document.documentElement.style.cursor =
      across !== 0 && down !== 0 ? diagonal : across !== 0 ? 'ew-resize' : down !== 0 ? 'ns-resize' : ''
  })
  for (const end of ['pointerup', 'pointercancel']) {
    page.addEventListener(end, () => {
      drag = undefined
    })
  }
  page.addEventListener('dblclick', (event) => {
    if (event.button === 0 && isDragArea(event.target)) tell({ kind: 'toggle-maximize' })
  })

  // Hands links that aren't web pages, such as mail addresses, to the host.
  page.addEventListener('click', (event) => {
    const address = event.target.closest('a[href^="mailto:"]')?.href
    if (address === undefined || event.defaultPrevented) return
    event.preventDefault()
    tell({ kind: 'outside', address })
  })

  // Switches off keys and menus that belong to a browser, not to an application.
  page.addEventListener(
    'keydown',
    (event) => {
      const control = event.ctrlKey || event.metaKey
      const isBrowsers = control && !event.altKey && /^Key[UPSNTOHJG]$/.test(event.code)
      const isInspector = event.key === 'F12' || (control && event.shiftKey && /^Key[IJCK]$/.test(event.code))
      const isReadingCursor = event.key === 'F7' // the usual key for a clip
      const isTaskManager = event.key === 'Escape' && event.shiftKey
      if (isInspector ? !setup.developerTools : isBrowsers || isReadingCursor || isTaskManager) event.preventDefault()
    },
    true,
  )
  page.addEventListener('contextmenu', (event) => {
    const isText = event.target.closest('input, textarea, [contenteditable]')
    if (!setup.developerTools && !isText) event.preventDefault()
  })

  // The browser hands this line's arguments to the host, which answers through them.
  const introduce = console.debug.bind(console, setup.binding, {
    receive,
    pickedFile: (id: number) => pickedFiles.get(id),
  })
  introduce()
  // To a page that Back has brought, the host is new. The browser repeats only the last 1000 lines of its console.
  page.addEventListener('pageshow', ({ persisted }) => persisted && introduce())
}
