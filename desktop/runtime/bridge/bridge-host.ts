/*
 * Links handlers in the host process with the script inside each browser page, over that page's
 * DevTools session. Connecting a page registers a binding and a start script; the page's messages
 * then arrive as binding calls, and answers and events go back as function calls on an object that
 * the page handed over through its console. Shared handlers, large results waiting for download
 * and the connected pages belong to the whole transport, while execution contexts and the current
 * receiver belong to one connection. Until a document has introduced itself, nothing can be sent
 * to it.
 */
import { randomUUID } from 'node:crypto'
import type { Family, Handlers } from '../../../shared/bridge/define.ts'
import { type BridgeObjectName, bridgeObjects } from '../../../shared/bridge/index.ts'
import { media } from '../../../shared/bridge/media.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { DevtoolsSession, Protocol } from '../browser/devtools.ts'
import type { BridgeHost } from '../runtime.ts'
import type { HostMessage, PageMessage } from './page-script.ts'
import { createScriptSource, type ScriptOptions } from './script-source.ts'
import { fromWire, toWire } from './wire.ts'

/**
 * Requests are left out because the transport answers them itself; the rest goes to
 * `onWindowMessage`.
 */
export type WindowMessage = Exclude<PageMessage, { kind: 'request' }>

export interface PageConnection {
  readonly session: DevtoolsSession
  /** The window's own frame; frames inside the page have no bridge. */
  readonly frameId: string
  readonly windowName: string
  /**
   * Without one, the page still reports on its window, but each request from it is answered with
   * an error.
   */
  readonly object: BridgeObjectName | undefined
  /** What this page's own window answers. */
  readonly answers: Handlers<Family> | undefined
  readonly hasOwnEdges: boolean
  /** What the page tells of its window. */
  onWindowMessage(message: WindowMessage): void
}

export interface BridgeTransport extends BridgeHost {
  /** Puts the bridge into a page. Must have finished before the page's first document arrives. */
  connect(page: PageConnection): Promise<void>
  /** Forgets a page that has gone. */
  disconnect(page: PageConnection): void
  /** Asks the host as the main window's page would; for a test on a machine that has no browser. */
  ask(channel: string, args: readonly unknown[]): Promise<unknown>
  /** Serves a large result, once, under the id that the page was given. */
  takeLargeResult(id: string): Response
}

/**
 * The omitted options differ between pages or are made here, so `connect` fills them in.
 */
export interface BridgeOptions extends Omit<ScriptOptions, 'binding' | 'object' | 'hasOwnEdges'> {
  /** Below this path `takeLargeResult` is served. */
  resultPath: string
}

type Handler = (...args: unknown[]) => unknown

/** Larger results are faster as a download than as a message. */
const LARGE_RESULT = 1_000_000
/**
 * Travels as an ordinary value and not as `error`, so the page's promise resolves with it instead
 * of rejecting.
 */
const NO_PATH = { ok: false, status: 0, message: 'no path' }

/**
 * Pairs each handler with the channel of the member of the same name. Throws on a name that the
 * family lacks, or that belongs to an event or a local member.
 */
function* byChannel(family: Family, handlers: Handlers<Family>): Generator<[channel: string, handler: Handler]> {
  for (const [name, handler] of Object.entries(handlers as Record<string, Handler>)) {
    const member = family[name]
    if (member?.kind !== 'request') throw new Error(`${name} is no request of this family`)
    yield [member.channel, handler]
  }
}

/**
 * Request channels of an object, from its own members and its families. `answer` uses the map as a
 * limit: a channel of another object is refused even if a shared handler exists for it.
 */
const channelsOf = (object: BridgeObjectName) => {
  const { members, families } = bridgeObjects[object]
  const all = [members, ...Object.values<Family>(families)].flatMap((family) => Object.values<Family[string]>(family))
  return new Map(all.flatMap((member) => (member.kind === 'request' ? [[member.channel, member] as const] : [])))
}

export function createBridgeTransport(options: BridgeOptions): BridgeTransport {
  const binding = `kestova_${randomUUID().replaceAll('-', '')}`
  const handlers = new Map<string, Handler>()
  const largeResults = new Map<string, string>()
  /** Sends a message to each page that has a bridge, in the order of opening. */
  const pages = new Map<PageConnection, (message: HostMessage) => void>()

  async function connect(page: PageConnection) {
    const { session } = page
    const channels = page.object && channelsOf(page.object)
    // Covers the object's own members, not its families. `new Map(undefined)` is empty, which
    // suits a page without an object or answers.
    const ownHandlers = new Map(
      page.object && page.answers && byChannel(bridgeObjects[page.object].members, page.answers),
    )
    /** The context of the page's current document, and the object there that takes messages. */
    let current: { contextId: number; receiver: string } | undefined
    // Kept because later events bring only a context's id, while `isOwnPage` needs its origin and
    // frame.
    const contexts = new Map<number, Protocol.Runtime.ExecutionContextDescription>()

    // Accepts only the main world of the window's own frame at a listed origin. An id that isn't
    // in `contexts` fails too.
    const isOwnPage = (contextId: number) => {
      const context = contexts.get(contextId)
      const { isDefault, frameId } = (context?.auxData ?? {}) as { isDefault?: boolean; frameId?: string }
      return context && options.origins.includes(context.origin) && isDefault && frameId === page.frameId
    }

    function tell(message: HostMessage) {
      if (!current) return
      // A page that has just gone wants no answer.
      session
        .send('Runtime.callFunctionOn', {
          objectId: current.receiver,
          functionDeclaration: 'function (message) { this.receive(message) }',
          arguments: [{ value: message }],
        })
        .catch(() => {})
    }

    // A file can't travel as JSON, so the page keeps it under the request's id and the browser is
    // asked for its path. This has to happen before the answer is sent, since the page drops the
    // file on receiving it. A file no longer held gives an empty path.
    async function pathOfPickedFile(id: number): Promise<string> {
      const { result } = await session.send('Runtime.callFunctionOn', {
        objectId: current?.receiver ?? '',
        functionDeclaration: 'function (id) { return this.pickedFile(id) }',
        arguments: [{ value: id }],
      })
      if (!result.objectId) return ''
      return (await session.send('DOM.getFileInfo', { objectId: result.objectId })).path
    }

    async function answer({ id, channel, args, picked }: PageMessage & { kind: 'request' }): Promise<HostMessage> {
      const member = channels?.get(channel)
      // The page's own handler wins over a shared one for the same channel.
      const handler = ownHandlers.get(channel) ?? handlers.get(channel)
      if (!member || !handler) return { id, error: `Nothing answers ${channel}` }
      // Turns named fields back into positions: with fields `a` and `b`, `{ b: 2, a: 1 }` becomes
      // `[1, 2]`. A field that was left out becomes undefined.
      const values = member.fields ? member.fields.map((field) => (args as Record<string, unknown>)[field]) : args
      const list = fromWire(values) as unknown[]
      try {
        if (channel === media.uploadPickedFileToCloud.channel) {
          const path = picked === undefined ? '' : await pathOfPickedFile(picked)
          if (path === '') return { id, ...toWire(NO_PATH) }
          // The page sent null in this place instead of the file.
          list[0] = path
        }
        const { json, hasBytes } = toWire(await handler(...list))
        // A text of 999,999 characters still goes as a message, one of 1,000,000 as an address.
        // `json` is undefined when the handler returned nothing.
        if (json === undefined || json.length < LARGE_RESULT) return { id, json, hasBytes }
        const key = randomUUID()
        largeResults.set(key, json)
        return { id, address: options.resultPath + key, hasBytes }
      } catch (error) {
        return { id, error: messageOf(error) }
      }
    }

    async function reply(message: PageMessage & { kind: 'request' }, contextId: number) {
      const result = await answer(message)
      if (current?.contextId === contextId) tell(result) // else the page has been reloaded, and nobody waits for the answer
    }

    // These listeners must stand before `Runtime.enable` is sent, because it reports the contexts
    // that exist already.
    session.on('Runtime.executionContextCreated', ({ context }) => contexts.set(context.id, context))
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => contexts.delete(executionContextId))
    session.on('Runtime.executionContextsCleared', () => {
      contexts.clear()
      // The receiver died with its document; messages are dropped until the next one introduces
      // itself.
      current = undefined
    })
    session.on('Runtime.consoleAPICalled', ({ args: [first, second], executionContextId }) => {
      // Only the bridge's own script, which runs first, can know the binding's name.
      if (first?.value !== binding || !second?.objectId || !isOwnPage(executionContextId)) return
      // A document may introduce itself again, for instance after Back; within the same context
      // the first receiver stays.
      if (current?.contextId !== executionContextId) {
        current = { contextId: executionContextId, receiver: second.objectId }
      }
    })
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== binding || !isOwnPage(executionContextId)) return
      const message = JSON.parse(payload) as PageMessage
      // Requests run side by side, so answers may leave in another order; the page matches them by
      // id.
      if (message.kind === 'request') void reply(message, executionContextId)
      else page.onWindowMessage(message)
    })
    pages.set(page, tell)

    const source = createScriptSource({ ...options, binding, object: page.object, hasOwnEdges: page.hasOwnEdges })
    await Promise.all([
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: binding }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ])
  }

  return {
    connect,
    disconnect: (page) => void pages.delete(page),
    handle(family, ownHandlers) {
      for (const [channel, handler] of byChannel(family, ownHandlers)) {
        // Shared channels have one handler each; a second registration throws instead of replacing
        // the first.
        if (handlers.has(channel)) throw new Error(`${channel} has a handler already`)
        handlers.set(channel, handler)
      }
    },
    send({ channel }, payload, windowName) {
      const { json, hasBytes } = toWire(payload)
      for (const [page, tell] of pages) {
        // Without a name, the event goes to the pages with the main window's object; with one, to
        // the pages of that window, whatever their object.
        const isMeant = windowName === undefined ? page.object === 'electronAPI' : page.windowName === windowName
        if (isMeant) tell({ channel, json, hasBytes })
      }
    },
    // Calls the shared handler directly: arguments are positional, nothing is packed for the wire,
    // and a failure rejects instead of becoming an error message.
    async ask(channel, args) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`Nothing answers ${channel}`)
      return handler(...args)
    },
    takeLargeResult(id) {
      const json = largeResults.get(id)
      // Frees the text before it is served, so a repeated id gets the same 404 as an unknown one.
      largeResults.delete(id)
      return json === undefined
        ? new Response(null, { status: 404 })
        : new Response(json, { headers: { 'content-type': 'application/json', 'cache-control': 'no-store' } })
    },
  }
}
