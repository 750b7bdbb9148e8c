/*
 * Replaces the two globals through which client code reaches the outside, `fetch` and
 * `electronAPI`, with fakes that a test can steer. Both go in through `vi.stubGlobal`, so a test
 * has to call these functions before the code under test reads the globals. What they return lets
 * the test look at the calls, change answers or send events.
 */
import { vi } from 'vitest'
import type { ElectronApi } from '../../shared/bridge/index.ts'
import { setConfig } from '../core/config.ts'

export const SERVICE = 'https://service.test'

/** Answers the client's calls: a status, or a body, by "METHOD /path". What it doesn't know is a 404. */
export function fakeService(answers: Record<string, number | object | ((request: RequestInit) => number | object)>) {
  setConfig({
    serviceUrl: SERVICE,
    issuer: 'https://id.test/',
    clientId: 'client',
    audience: 'api',
    siteUrl: 'https://site.test/',
  })
  const calls: { name: string; token: string | null; body: unknown }[] = []
  const fetch = async (url: string, request: RequestInit = {}) => {
    const name = `${request.method ?? 'GET'} ${url.replace(SERVICE, '')}`
    calls.push({ name, token: new Headers(request.headers).get('authorization'), body: request.body })
    // Looked up at each call, so a test can change `answers` between two calls. A query string is
    // part of the name: "GET /clips?page=2" is another key than "GET /clips".
    const known = answers[name] ?? 404
    const answer = typeof known === 'function' ? known(request) : known
    return typeof answer === 'number' ? new Response(null, { status: answer }) : Response.json(answer)
  }
  vi.stubGlobal('fetch', fetch)
  return { calls, answers, count: (name: string) => calls.filter((call) => call.name === name).length }
}

type Listener = (value: unknown) => void

/** Makes this the desktop build. Requests that are not named answer nothing; `tell` sends the page an event. */
export function fakeBridge(members: Record<string, unknown> = {}) {
  const listeners = new Map<string, Listener>()
  const family = (known: Record<string, unknown>): Record<string, unknown> =>
    new Proxy(known, {
      get(target, name: string) {
        if (name in target) return target[name]
        // Stored on the target, so that later reads give the same mock and a test can check its
        // calls.
        if (!/^on[A-Z]/.test(name)) return (target[name] = vi.fn<() => Promise<void>>(async () => {}))
        return (listener: Listener) => {
          // All families share this map, which holds one listener per name: `tell` needs no
          // family, and a later subscription replaces an earlier one of the same name.
          listeners.set(name, listener)
          return () => listeners.delete(name)
        }
      },
    })
  const families = [
    'windowControls',
    'media',
    'captions',
    'export',
    'obs',
    'vod',
    'capture',
    'diagnostics',
    'telemetry',
    'ads',
    'settings',
    'updater',
    'appStatus',
  ]
  // `members` comes last, so a test's own value replaces the default family of that name as a
  // whole.
  const bridge = family({
    platform: 'linux',
    isStagingBuild: false,
    ...Object.fromEntries(families.map((name) => [name, family({})])),
    ...members,
  })
  vi.stubGlobal('electronAPI', bridge)
  return {
    bridge: bridge as unknown as ElectronApi,
    tell: (name: string, value: unknown) => listeners.get(name)?.(value),
  }
}
