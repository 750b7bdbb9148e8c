import { createHmac, randomBytes } from 'node:crypto'
import { rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { isIP, type AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { buildFolder } from '../../desktop/processes/build-folder.ts'
import { createControls, type Controls } from './controls.ts'
import { createStore } from './data/store.ts'
import { writeWhole } from './data/table.ts'
import { drain } from './http/body.ts'
import { Refusal, notFound } from './http/refusal.ts'
import { createRouter, route, sendJson, type Router } from './http/router.ts'
import { checkEarlierMedia } from './media/check-earlier.ts'
import { createClipMedia } from './media/clip-media.ts'
import { createMediaTurns } from './media/fair-turns.ts'
import { createFiles } from './media/files.ts'
import { createFilms } from './media/films.ts'
import { createMediaTool, wasStopped, type MediaTool } from './media/media-tool.ts'
import { createShownMedia } from './media/shown-media.ts'
import { createJobCounts } from './metrics/job-counts.ts'
import { createTraffic } from './metrics/traffic.ts'
import { AUDIENCE, DEFAULT_PORT, DESKTOP_ORIGIN } from './settings.ts'
import { createTokens } from './sign-in/tokens.ts'
import { pagePolicy } from './site/page-policy.ts'
import { createSoundMaker } from './style-assets/made-sounds.ts'
import { allRoutes, createTopics, type Service } from './topics.ts'

/**
 * How long a connection may wait for its next request. Callers give it up just before, but a busy one is late: it would
 * send on a connection that is being closed.
 */
const IDLE_MS = 60_000

export interface ServiceOptions {
  /** 0 takes any free port. */
  port?: number
  /** The address to listen on. By default, only this computer reaches the service. */
  host?: string
  dataFolder?: string
  /** The built client, served to ordinary browsers. */
  clientFolder?: string
  /** Offers the test routes below `/__test/`, see controls.ts. */
  controls?: boolean
  /** How long an access token lives. */
  tokenSeconds?: number
  /** Gives each new account a profile at once. Otherwise, its player makes one at `/create-profile`. */
  newAccountsHaveProfile?: boolean
  /** Other origins of the web client, such as a development server's. */
  siteOrigins?: readonly string[]
  /** Makes the sample clips' films at the first start. */
  films?: boolean
  now?: () => number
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

  let answer: (request: IncomingMessage, response: ServerResponse) => void = refuseEarly
  const server = createServer({ keepAliveTimeout: IDLE_MS }, (request, response) => answer(request, response))
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, host, done))
  const { port: takenPort } = server.address() as AddressInfo
  const url = `http://127.0.0.1:${takenPort}`

  const store = createStore({ folder, now })
  const running = join(folder, 'running')
  const secret = randomBytes(32).toString('hex')
  writeWhole(running, secret, 0o600)
  const [mediaJobs, traffic] = [createJobCounts(now), createTraffic()]
  const ffmpeg = createMediaTool()
  const mediaTool: MediaTool = { ...ffmpeg, run: (...job) => mediaJobs.count(ffmpeg.run(...job)) }
  const films = createFilms({
    pathOf: (file) => files.pathOf(file),
    tool: mediaTool,
    onMade: () => service.clips.measure(),
  })
  const sounds = createSoundMaker({ pathOf: (file) => files.pathOf(file), tool: mediaTool })
  const files = createFiles({
    folder,
    url,
    now,
    async whenMade(file) {
      await Promise.all([films.whenMade(file), sounds.whenMade(file), service.stylePacks.whenMade(file)])
    },
    recordsWritten: store.written,
  })
  const turns = createMediaTurns()
  const service: Service = createTopics({
    url,
    settings: {
      tokenSeconds: options.tokenSeconds ?? HOUR_SECONDS,
      newAccountsHaveProfile: options.newAccountsHaveProfile ?? false,
      siteOrigins: options.siteOrigins ?? [],
      clientFolder: options.clientFolder ?? join(buildFolder, 'client'),
    },
    now,
    folder,
    store,
    files,
    films,
    mediaTool,
    mediaJobs,
    traffic,
    clipMedia: createClipMedia({ files, tool: mediaTool, turns, whenMade: films.whenMade }),
    shownMedia: createShownMedia({ files, tool: mediaTool, turns }),
    tokens: createTokens({ folder, issuer: `${url}/identity/`, now }),
  })

  async function resetData() {
    store.reset()
    await service.clips.measure()
  }

  const controls = options.controls ? createControls(service, resetData) : undefined
  /**
   * Proves to programs that know the secret that this is the service. The port is part of the proof, so that a program
   * on another port can't pass it on as its own.
   */
  const proof = route('GET /running/:question', { access: 'anyone' }, ({ params }) =>
    createHmac('sha256', secret).update(`${takenPort} ${params.question}`).digest('hex'),
  )
  const router = createRouter({
    routes: [...(controls?.routes ?? []), ...allRoutes(service), proof],
    gate: {
      checkToken: (token) => service.tokens.check(token, AUDIENCE),
      isGone: ({ sub }) => !service.accounts.get(sub),
      playerOf: ({ sub }) => service.people.ofAccount(sub),
      refuseSilenced: service.sanctions.refuseSilenced,
    },
    now,
    workPath: () => files.workPath('.form'),
  })
  const origins = [url, url.replace('127.0.0.1', 'localhost'), DESKTOP_ORIGIN, ...service.settings.siteOrigins]
  const policy = pagePolicy(origins)
  answer = async (request, response) => {
    const start = performance.now()
    await handle(request, response, { router, controls, origins, policy, url })
    traffic.note(response.statusCode, performance.now() - start)
  }

  checkEarlierMedia(service).catch(warnUnlessStopped('the media of earlier versions could not be checked'))
  if (options.films ?? true) films.makeAll().catch(warnUnlessStopped('the sample films could not be made'))

  return {
    url,
    port: takenPort,
    async close() {
      const drawingEnds = service.renders.stop()
      mediaTool.stop()
      service.events.closeAll()
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
      await drawingEnds
      await files.removed()
      store.close()
      rmSync(running, { force: true })
    },
  }
}

const warnUnlessStopped = (what: string) => (error: Error) => {
  if (!wasStopped(error)) console.warn(`[service] ${what}:`, error.message)
}

/** Answers 503 until everything is loaded. */
const refuseEarly = (_request: IncomingMessage, response: ServerResponse) => void response.writeHead(503).end()

interface Context {
  router: Router
  controls: Controls | undefined
  origins: readonly string[]
  /** The Content-Security-Policy of pages. */
  policy: string
  url: string
}

async function handle(
  request: IncomingMessage,
  response: ServerResponse,
  { router, controls, origins, policy, url }: Context,
) {
  // Sent before the last answer on this connection, which no browser does: thousands could come in one piece.
  if (!response.socket) return void request.socket.destroy()
  try {
    const target = URL.parse(request.url ?? '/', url)
    if (!target) throw new Refusal(400, 'BAD_PATH', 'The address is not readable')
    refuseForeignName(request, origins)
    allowOrigin(request, response, origins)
    response.setHeader('Content-Security-Policy', policy)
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

/**
 * Protects against DNS rebinding: a foreign site can point its own domain at this computer, and the browser would then
 * treat the service as part of that site. So only IP addresses and known names are accepted.
 */
function refuseForeignName({ headers }: IncomingMessage, origins: readonly string[]) {
  const host = URL.parse(`http://${headers.host}`)?.hostname.replace(/^\[(.*)\]$/, '$1') ?? ''
  const isKnown = host === 'localhost' || isIP(host) > 0 || origins.some((origin) => new URL(origin).hostname === host)
  if (!isKnown) throw new Refusal(421, 'FOREIGN_NAME', 'This service does not go by that name')
}

/** Lets the client's pages on other origins call the service; every other site stays out. */
function allowOrigin({ headers }: IncomingMessage, response: ServerResponse, origins: readonly string[]) {
  response.setHeader('Vary', 'Origin')
  if (!headers.origin || !origins.includes(headers.origin)) return
  response.setHeader('Access-Control-Allow-Origin', headers.origin)
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE')
  response.setHeader('Access-Control-Allow-Headers', headers['access-control-request-headers'] ?? '*')
  response.setHeader('Access-Control-Allow-Private-Network', 'true')
  response.setHeader('Access-Control-Expose-Headers', 'Retry-After, Content-Range, Content-Disposition')
  response.setHeader('Access-Control-Max-Age', '600')
}

function sendFailure(request: IncomingMessage, response: ServerResponse, error: unknown) {
  if (response.headersSent || response.destroyed || wasStopped(error)) {
    response.destroy()
    return
  }
  drain(request)
  if (error instanceof Refusal) {
    for (const [name, value] of Object.entries(error.headers)) response.setHeader(name, value)
    sendJson(response, error.status, { ...error.details, code: error.code, message: error.message })
  } else {
    console.error(`[service] ${request.method} ${request.url?.split('?')[0]} failed:`, error)
    sendJson(response, 500, { code: 'FAILED', message: 'Something went wrong in the service' })
  }
}
