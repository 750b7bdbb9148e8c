import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { createAchievements, type Achievements } from './achievements.ts'
import { createControls, type Controls } from './controls.ts'
import { newPlayerSettings } from './data/players.ts'
import type { Account, Player } from './data/records.ts'
import { createStore, type Store } from './data/store.ts'
import { createEventStreams, type EventStreams } from './events.ts'
import { drain } from './http/body.ts'
import { Refusal, notFound } from './http/refusal.ts'
import { createRouter, sendJson, type Router } from './http/router.ts'
import { createClipMedia, type ClipMedia } from './media/clip-media.ts'
import { createFiles, type Files } from './media/files.ts'
import { createFilms } from './media/films.ts'
import { createMediaTool } from './media/media-tool.ts'
import { createNotifier, type Notifier } from './notifier.ts'
import { allRoutes } from './routes/index.ts'
import { AUDIENCE, DEFAULT_PORT, DESKTOP_ORIGIN } from './settings.ts'
import { createGrants, type Grants } from './sign-in/grants.ts'
import { createTokens, type Tokens } from './sign-in/tokens.ts'
import { createUploads, type Uploads } from './uploads.ts'
import { createViews, type Views } from './views.ts'

export interface ServiceOptions {
  /** 0 takes any free port. */
  port?: number
  /** Only this computer reaches the service unless another address is given. */
  host?: string
  dataFolder?: string
  /** The built client, for ordinary browsers. */
  clientFolder?: string
  /** Offers `/__test/`, see controls.ts. */
  controls?: boolean
  /** How long an access token lives. */
  tokenSeconds?: number
  /** A new account gets a profile at once; otherwise its player makes one at `/create-profile`. */
  newAccountsHaveProfile?: boolean
  /** Other origins of the web client, such as a development server's. */
  siteOrigins?: readonly string[]
  /** Makes the sample clips' films at the first start. */
  films?: boolean
  now?: () => number
}

/** What the routes work with. */
export interface Service {
  readonly url: string
  readonly settings: {
    tokenSeconds: number
    newAccountsHaveProfile: boolean
    siteOrigins: readonly string[]
    clientFolder: string
  }
  readonly now: () => number
  readonly store: Store
  readonly tokens: Tokens
  readonly grants: Grants
  readonly files: Files
  readonly uploads: Uploads
  readonly clipMedia: ClipMedia
  readonly events: EventStreams
  readonly achievements: Achievements
  readonly notifier: Notifier
  readonly views: Views
  /** Back to the sample data. */
  resetData(): Promise<void>
  createPlayer(account: Account, fields: Pick<Player, 'displayName' | 'locale'> & Partial<Player>): Player
}

export interface RunningService {
  url: string
  port: number
  close(): Promise<void>
}

const PROJECT = resolve(import.meta.dirname, '..', '..')
const HOUR_SECONDS = 3600

export async function startService(options: ServiceOptions = {}): Promise<RunningService> {
  const { port = DEFAULT_PORT, host = '127.0.0.1', now = Date.now } = options
  const folder = options.dataFolder ?? join(PROJECT, '.cache', 'service')

  let answer = refuseEarly
  const server = createServer((request, response) => answer(request, response))
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, host, done))
  const { port: takenPort } = server.address() as AddressInfo
  const url = `http://127.0.0.1:${takenPort}`

  const store = createStore({ folder, now })
  for (const { cloudClipId, status } of store.clips.all()) {
    // Whatever was being made when the service stopped will not be finished.
    if (status === 'PROCESSING') store.clips.change(cloudClipId, { status: 'FAILED' })
  }
  const mediaTool = createMediaTool()
  const films = createFilms({
    pathOf: (file) => files.pathOf(file),
    tool: mediaTool,
    onMade: measureClips,
  })
  const files = createFiles({ folder, url, now, whenMade: films.whenMade })
  const tokens = createTokens({ folder, issuer: `${url}/identity/`, now })
  const events = createEventStreams()
  const views = createViews({ store, files, now })
  const notifier = createNotifier({ store, events, views, now })

  /** Sample clips learn their size and content once their file is there. */
  async function measureClips() {
    for (const { cloudClipId, file } of store.clips.filter(({ sizeBytes }) => sizeBytes === 0)) {
      const sizeBytes = await files.sizeOf(file)
      if (sizeBytes) store.clips.change(cloudClipId, { sizeBytes, contentHash: await files.hashOf(file) })
    }
  }

  const service: Service = {
    url,
    settings: {
      tokenSeconds: options.tokenSeconds ?? HOUR_SECONDS,
      newAccountsHaveProfile: options.newAccountsHaveProfile ?? true,
      siteOrigins: options.siteOrigins ?? [],
      clientFolder: options.clientFolder ?? join(PROJECT, 'dist', 'client'),
    },
    now,
    store,
    tokens,
    grants: createGrants({ refreshTokens: store.refreshTokens, now }),
    files,
    uploads: createUploads({ store, files, now }),
    clipMedia: createClipMedia({ files, tool: mediaTool, whenMade: films.whenMade }),
    events,
    notifier,
    achievements: createAchievements({ store, notifier, views, now }),
    views,
    async resetData() {
      store.reset()
      await measureClips()
    },
    createPlayer: (account, fields) =>
      store.players.put({
        userId: crypto.randomUUID(),
        accountId: account.accountId,
        email: account.email,
        bio: '',
        createdAt: new Date(now()).toISOString(),
        staff: false,
        developer: false,
        verified: false,
        userTag: null,
        crowd: { followers: 0, following: 0 },
        settings: newPlayerSettings,
        integrations: {},
        ...fields,
      }),
  }

  const controls = options.controls ? createControls(service) : undefined
  const router = createRouter({
    routes: [...(controls?.routes ?? []), ...allRoutes(service)],
    gate: {
      checkToken: (token) => tokens.check(token, AUDIENCE),
      playerOf: ({ sub }) => store.players.find(({ accountId }) => accountId === sub),
    },
    now,
  })
  const origins = [url, url.replace('127.0.0.1', 'localhost'), DESKTOP_ORIGIN, ...service.settings.siteOrigins]
  answer = (request, response) => void handle(request, response, { router, controls, origins, url })

  if (options.films ?? true) {
    films.makeAll().catch((error) => {
      if (error.name !== 'AbortError') console.warn('[service] the sample films could not be made:', error.message)
    })
  }

  return {
    url,
    port: takenPort,
    async close() {
      mediaTool.stop()
      events.closeAll()
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
      store.flush()
    },
  }
}

/** Until everything is loaded. */
const refuseEarly = (_request: IncomingMessage, response: ServerResponse) => void response.writeHead(503).end()

interface Context {
  router: Router
  controls: Controls | undefined
  origins: readonly string[]
  url: string
}

async function handle(request: IncomingMessage, response: ServerResponse, { router, controls, origins, url }: Context) {
  try {
    const target = new URL(request.url ?? '/', url)
    allowOrigin(request, response, origins)
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end()
      return
    }
    const method = request.method === 'HEAD' ? 'GET' : (request.method ?? 'GET')
    const match = router.find(method, target.pathname)
    if (!match) throw notFound('page')
    const onBody = controls?.note(request, response, match.found.name)
    if (await controls?.interfere(request, response, match.found.name)) return
    await router.answer(match, target, { request, response, onBody })
  } catch (error) {
    sendFailure(request, response, error)
  }
}

/** Lets the client's pages on other origins call the service; every other site stays out. */
function allowOrigin({ headers }: IncomingMessage, response: ServerResponse, origins: readonly string[]) {
  response.setHeader('Vary', 'Origin')
  if (!headers.origin || !origins.includes(headers.origin)) return
  response.setHeader('Access-Control-Allow-Origin', headers.origin)
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE')
  response.setHeader('Access-Control-Allow-Headers', headers['access-control-request-headers'] ?? '*')
  response.setHeader('Access-Control-Allow-Private-Network', 'true')
  response.setHeader('Access-Control-Expose-Headers', 'Retry-After, Content-Range')
  response.setHeader('Access-Control-Max-Age', '600')
}

function sendFailure(request: IncomingMessage, response: ServerResponse, error: unknown) {
  if (response.headersSent || response.destroyed) {
    response.destroy()
    return
  }
  drain(request)
  if (error instanceof Refusal) {
    for (const [name, value] of Object.entries(error.headers)) response.setHeader(name, value)
    sendJson(response, error.status, { code: error.code, message: error.message })
  } else {
    console.error(`[service] ${request.method} ${request.url?.split('?')[0]} failed:`, error)
    sendJson(response, 500, { code: 'FAILED', message: 'Something went wrong in the service' })
  }
}
