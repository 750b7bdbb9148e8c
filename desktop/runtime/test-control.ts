import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import type { OpenDialog } from './asking/dialogs.ts'
import type { ShownNotice } from './asking/notices.ts'
import { messageOf } from '../../shared/message-of.ts'
import type { AppWindow, Tray, TrayMenuItem, TrayOptions } from './runtime.ts'

/** What a test sees of the running program, as JSON. */
export interface TestView {
  windows: {
    name: string
    isVisible: boolean
    isMinimized: boolean
    isMaximized: boolean
    bounds: AppWindow['bounds']
  }[]
  dialogs: { id: string; kind: OpenDialog['kind']; title: string; message?: OpenDialog['message'] }[]
  notices: { id: string; title: string; body: string }[]
  /** Addresses that were handed to the system's browser, and paths to its file manager. */
  opened: string[]
  tray?: { tooltip: string; items: Pick<TrayMenuItem, 'label' | 'kind' | 'checked'>[] }
}

/**
 * Lets a test answer what a player would answer, from inside the process or over a local port. It exists only in
 * quality-assurance mode; the port's address, with its token, stands in the log.
 *
 *     GET  <address>/view                      TestView
 *     POST <address>/dialogs/<id>              the answer as JSON: a button's index or a list of paths
 *     POST <address>/notices/<id>              clicks on the notice
 *     POST <address>/tray                      a menu item's label as JSON; null clicks on the icon itself
 *     POST <address>/bridge                    asks what a page would: { channel, args } → { result } or { error }
 */
export interface TestControl {
  readonly address: string
  view(): TestView
  answerDialog(id: string, answer: number | readonly string[]): boolean
  clickNotice(id: string): boolean
  clickTray(label: string | null): boolean
}

export interface HostTestControl extends TestControl {
  dialogOpened(dialog: OpenDialog, closed: Promise<unknown>): void
  noticeShown(notice: ShownNotice): void
  addressOpened(address: string): void
  createTray(options: TrayOptions): Tray
  close(): void
}

export interface TestControlOptions {
  windows(): readonly AppWindow[]
  /** Answers a request of the bridge. */
  ask(channel: string, args: readonly unknown[]): Promise<unknown>
}

export async function createTestControl({ windows, ask }: TestControlOptions): Promise<HostTestControl> {
  const dialogs = new Map<string, OpenDialog>()
  const notices = new Map<string, ShownNotice>()
  const opened: string[] = []
  let tray: { options: TrayOptions; items: readonly TrayMenuItem[] } | undefined

  const view = (): TestView => ({
    windows: windows().map(({ name, isVisible, isMinimized, isMaximized, bounds }) => {
      return { name, isVisible, isMinimized, isMaximized, bounds }
    }),
    dialogs: Array.from(dialogs, ([id, { kind, title, message }]) => ({
      id,
      kind,
      title,
      ...(message && { message }),
    })),
    notices: Array.from(notices, ([id, { title, body }]) => ({ id, title, body })),
    opened,
    ...(tray && {
      tray: {
        tooltip: tray.options.tooltip,
        items: tray.items.map(({ onClick: _onClick, ...item }) => item),
      },
    }),
  })

  function answerDialog(id: string, answer: number | readonly string[]) {
    dialogs.get(id)?.answer(answer)
    return dialogs.delete(id)
  }
  function clickNotice(id: string) {
    notices.get(id)?.click()
    return notices.has(id)
  }
  function clickTray(label: string | null) {
    const click = label === null ? tray?.options.onOpen : tray?.items.find((item) => item.label === label)?.onClick
    click?.()
    return click !== undefined
  }

  const askBridge = ({ channel, args }: { channel: string; args: readonly unknown[] }) =>
    ask(channel, args).then(
      (result) => ({ result }),
      (error: unknown) => ({ error: messageOf(error) }),
    )

  const token = randomUUID()
  async function act(path: string, request: IncomingMessage) {
    const [, given, what, id = ''] = path.split('/')
    if (given !== token) return false
    if (request.method !== 'POST') return what === 'view' && view()
    const body = JSON.parse((await text(request)) || 'null') as never
    if (what === 'dialogs') return answerDialog(id, body)
    if (what === 'notices') return clickNotice(id)
    if (what === 'bridge') return askBridge(body)
    return what === 'tray' && clickTray(body)
  }
  const server = createServer((request, response) => {
    act(request.url ?? '', request).then(
      (answer) =>
        response.writeHead(answer ? 200 : 404, { 'content-type': 'application/json' }).end(JSON.stringify(answer)),
      () => response.writeHead(400).end(),
    )
  })
  // A program that stood still for longer would hang up on a request that waits for it.
  server.keepAliveTimeout = 0
  server.listen(0, '127.0.0.1').unref()
  await once(server, 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/${token}`
  console.log(`[qa] control ${address}`)

  return {
    address,
    view,
    answerDialog,
    clickNotice,
    clickTray,
    dialogOpened(dialog, closed) {
      const id = randomUUID()
      dialogs.set(id, dialog)
      void closed.then(() => dialogs.delete(id))
    },
    noticeShown: (notice) => void notices.set(randomUUID(), notice),
    addressOpened: (outside) => void opened.push(outside),
    createTray(options) {
      const own = { options, items: [] as readonly TrayMenuItem[] }
      tray = own
      return {
        setMenu(items) {
          own.items = items
        },
        destroy() {
          tray = undefined
        },
      }
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}
