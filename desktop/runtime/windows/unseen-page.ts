/*
 * Opens a hidden browser target, attaches a DevTools session to it, loads a page there and hands
 * back an object that calls the page's functions. The page load and those calls go through one
 * race against the page's end and a time limit, so a dead page brings an error instead of an
 * endless wait. When loading fails, the target is closed before the error goes on.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { BrowserProcess } from '../browser/browser-process.ts'
import { type HostPageServer, PAGE_ORIGIN } from '../pages/page-server.ts'
import type { UnseenPage } from '../runtime.ts'
import { letIn } from './windows.ts'

const PATIENCE_MS = 60_000

/** Opens a page of the program's own origin in no window at all. */
export async function openUnseenPage(
  browser: BrowserProcess,
  pages: HostPageServer,
  path: string,
): Promise<UnseenPage> {
  const { devtools } = browser
  await letIn(browser, PAGE_ORIGIN, pages.cookie)
  const { targetId } = await devtools.send('Target.createTarget', { url: 'about:blank', hidden: true })
  const { sessionId } = await devtools.send('Target.attachToTarget', { targetId, flatten: true })
  const session = devtools.session(sessionId)
  // Made once for the page's whole life: after a crash between two calls, the next one fails at
  // once instead of waiting for the time limit.
  const ended = new Promise<'has ended'>((resolve) => {
    for (const event of ['Inspector.targetCrashed', 'Inspector.detached'] as const)
      session.on(event, () => resolve('has ended'))
  })

  /** The browser answers nothing more for a page that has crashed. */
  async function within<T>(answer: Promise<T>): Promise<T> {
    const waiting = new AbortController()
    const late = delay(PATIENCE_MS, 'does not answer' as const, { signal: waiting.signal, ref: false })
    try {
      // The answer is wrapped in an object because a page may answer with a string itself; a bare
      // string here can then only be one of the two failures.
      const first = await Promise.race([answer.then((value) => ({ value })), ended, late])
      if (typeof first === 'string') throw new Error(`${path} ${first}`)
      return first.value
    } finally {
      late.catch(() => {}) // nobody waits for it any more
      waiting.abort()
    }
  }

  const page: UnseenPage = {
    async ask(name, argument) {
      // The argument travels as JSON inside the source text: `ask('draw', { a: 1 })` evaluates
      // `draw({"a":1})`.
      const expression = `${name}(${JSON.stringify(argument)})`
      const { result, exceptionDetails } = await within(
        session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }),
      )
      if (exceptionDetails)
        throw new Error(`${path}: ${exceptionDetails.exception?.description ?? exceptionDetails.text}`)
      return result.value
    },
    async close() {
      await devtools.send('Target.closeTarget', { targetId }).catch(() => {}) // it has ended already
    },
  }
  try {
    await Promise.all([session.send('Page.enable'), session.send('Inspector.enable')])
    // Listens before navigating, or a quick page could finish loading unnoticed and the wait would
    // run into the time limit.
    const loaded = new Promise<void>((resolve) => void session.on('Page.loadEventFired', () => resolve()))
    await session.send('Page.navigate', { url: PAGE_ORIGIN + path })
    await within(loaded)
    return page
  } catch (error) {
    await page.close()
    throw error
  }
}
