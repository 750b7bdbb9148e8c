/*
 * Runs a local service in a temporary folder, signs a player in, and hands out ways to call it as
 * that player or as another. The raw `call` carries the first player's token, and the small
 * helpers are built on it, while `api` wraps the same token for host code. Uploads report into one
 * `progress` list, which `reset` empties along with resetting the service. `stop` has to be called
 * at the end, or the service and its folder remain.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createServiceApi, type ServiceApiOptions } from '../desktop/service/service-api.ts'
import type { UploadProgress } from '../shared/records/library.ts'
import type { CloudClip } from '../standins/service/clips/records.ts'
import { startService } from '../standins/service/service.ts'
import { signInAs } from '../standins/service/sign-in-as.ts'

export type SentClip = CloudClip & { clipUrl: string }

/** The local service with a player signed in, for host services that are tested by themselves. */
export async function startSignedInService(player = 'mirelle') {
  const dataFolder = mkdtempSync(join(tmpdir(), 'kestova-service-'))
  // Port 0 lets the system choose a free one, so runs side by side don't collide. `running.url`
  // tells which it was.
  const running = await startService({ port: 0, dataFolder, controls: true, films: false })
  const { access_token: token } = await signInAs(running.url, `email|player-${player}`)
  const progress: UploadProgress[] = []

  async function call<Body>(method: string, path: string, body?: object): Promise<Body> {
    const response = await fetch(running.url + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      ...(body && { body: JSON.stringify(body) }),
    })
    const text = await response.text()
    // A refusal becomes an error that carries the answer's text, so a helper's result always comes
    // from a successful answer.
    if (!response.ok) throw new Error(`${method} ${path} answered ${response.status}: ${text}`)
    // An answer may have no body, and `JSON.parse` would throw on an empty text.
    return (text ? JSON.parse(text) : undefined) as Body
  }

  return {
    /** The same service, called as another player. */
    async apiOf(other: string) {
      const { access_token: theirs } = await signInAs(running.url, `email|player-${other}`)
      return createServiceApi({ serviceUrl: running.url, accessToken: () => theirs })
    },
    token,
    api: createServiceApi({ serviceUrl: running.url, accessToken: () => token }),
    // The options are spread last, so they can replace the address or the token given here.
    apiWith: (options: Partial<ServiceApiOptions>) =>
      createServiceApi({ serviceUrl: running.url, accessToken: () => token, ...options }),
    onUploadProgress: (each: UploadProgress) => void progress.push(each),
    progress,
    call,
    /** Makes the next answers of a route late, refused or cut off. */
    disturb: (route: string, how: object) => call('POST', '/__test/disturb', { route, ...how }),
    /** Ends that, and answers those that wait. */
    calm: () => call('POST', '/__test/calm'),
    requests: () =>
      call<{ route: string; status: number; body?: Record<string, unknown> }[]>('GET', '/__test/requests'),
    clip: (id: string) => call<SentClip>('GET', `/api/cloud-clips/${id}`),
    clips: () => call<SentClip[]>('GET', '/api/cloud-clips?size=100'),
    async reset() {
      // Emptied in place, because callers hold this same list.
      progress.length = 0
      await call('POST', '/__test/reset', {})
    },
    async stop() {
      // Closed first, so that the service has stopped before its folder is deleted.
      await running.close()
      rmSync(dataFolder, { recursive: true, force: true })
    },
  }
}

export type SignedInService = Awaited<ReturnType<typeof startSignedInService>>
