// Starts Kestova: the local service, the host and its main window. They end together.
import { spawn } from 'node:child_process'
import { createHmac, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { buildClient, builtProgram, buildPrograms } from './build.mjs'
import { installPackages } from './packages.mjs'
import { trustingSystem } from './system-certificates.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const USUAL_PORT = 4870
const LOCAL_TWITCH = 'https://127.0.0.1:4871'
/** Created by the service at its first start. */
const twitchCertificate = join(root, '.cache', 'twitch', 'certificate.pem')
/** The service keeps a secret here that only its user can read, and uses it to prove that it is the service. */
const runningService = join(process.env.KESTOVA_SERVICE_DATA ?? join(root, '.cache', 'service'), 'running')
/** One Ctrl+C arrives twice, from the terminal and from npm. One that comes later than this is a second one. */
const SAME_WISH_MS = 1000
/** How long a restart waits for the earlier start to end. */
const PREDECESSOR_MS = 10_000
/** How long the program at the service's port may take to prove itself. */
const PROOF_MS = 3000
const startedAt = performance.now()
const children = []
let endingSince

/**
 * Starts one of our programs. It ends when its channel to this process closes, which also happens if this process
 * crashes.
 */
function startProgram(name, { args = [], env = {}, output = 'inherit' } = {}) {
  const child = spawn(process.execPath, [builtProgram(name), ...args], {
    cwd: root,
    env: { ...trustingSystem(), ...env },
    stdio: ['ignore', output, 'inherit', 'ipc'],
  })
  children.push(child)
  return child
}

function end(code) {
  if (endingSince !== undefined) return
  endingSince = performance.now()
  // Asks them to end over their channel. Windows has no signal that would leave them time to save a clip.
  for (const child of children) if (child.connected) child.disconnect()
  const gone = children.map((child) => child.exitCode !== null || child.signalCode !== null || once(child, 'exit'))
  Promise.all(gone).then(() => process.exit(code))
}

/** The first Ctrl+C ends everything in order. A second one, a moment later, kills the programs. */
function interrupt() {
  if (performance.now() - endingSince > SAME_WISH_MS) for (const child of children) child.kill('SIGKILL')
  end(0)
}

/**
 * After a restart with administrator rights, waits until the earlier start has ended: its local service ends with it,
 * and would still answer until then.
 */
async function waitForPredecessor() {
  const pid = /^--elevated-relaunch=([1-9]\d*)$/m.exec(process.argv.join('\n'))?.[1]
  if (!pid) return
  const until = performance.now() + PREDECESSOR_MS
  try {
    while (performance.now() < until && process.kill(Number(pid), 0)) await delay(100)
  } catch {
    // The process has ended.
  }
}

/** A free port: the wanted one if possible. 0 takes any. */
async function findPort(wanted) {
  const attempt = createServer()
  const port = await new Promise((found) => {
    attempt.once('error', () => found(undefined))
    attempt.listen(wanted, '127.0.0.1', () => found(attempt.address().port))
  })
  if (port !== undefined) await new Promise((closed) => attempt.close(closed))
  return port
}

/** Checks that the program at that port is really our service. Another user's program there could collect passwords. */
async function isOwnService(port) {
  const question = randomUUID()
  try {
    const signal = AbortSignal.timeout(PROOF_MS)
    const answer = await fetch(`http://127.0.0.1:${port}/running/${question}`, { signal, redirect: 'error' })
    const proof = await answer.json()
    const secret = readFileSync(runningService, 'utf8')
    return proof === createHmac('sha256', secret).update(`${port} ${question}`).digest('hex')
  } catch {
    return false
  }
}

/** Uses the local service if it is running, otherwise starts it. Its address is known before it has started. */
async function startLocalService() {
  const wanted = Number(process.env.KESTOVA_SERVICE_PORT ?? USUAL_PORT)
  let port = await findPort(wanted)
  if (port === undefined) {
    if (await isOwnService(wanted)) return { address: `http://127.0.0.1:${wanted}` }
    port = await findPort(0) // some other program has the usual one
  }
  const service = startProgram('standins/service/main', { env: { KESTOVA_SERVICE_PORT: port }, output: 'pipe' })
  service.once('exit', (code) => end(code || 1))
  const hasStarted = new Promise((started) => {
    createInterface({ input: service.stdout }).on('line', (line) => {
      if (line.startsWith('Kestova service at ')) started()
      else console.log(line)
    })
  })
  return { address: `http://127.0.0.1:${port}`, hasStarted }
}

function startHost(address) {
  // The local service also plays these other services. For another service, the environment must name them.
  const neighbours = {
    KESTOVA_DESKTOP_DOWNLOAD: `${address}/download`,
    KESTOVA_COMMUNITY_INVITE: `${address}/elsewhere`,
    KESTOVA_MERCH_SHOP: `${address}/elsewhere`,
    KESTOVA_DOCUMENTATION: 'https://docs.kestova.example',
    KESTOVA_BUILD_RUNS: 'https://builds.kestova.example',
    KESTOVA_TWITCH_GRAPHQL_URL: LOCAL_TWITCH,
    KESTOVA_TWITCH_PLAYLIST_URL: LOCAL_TWITCH,
    NODE_EXTRA_CA_CERTS:
      process.env.NODE_EXTRA_CA_CERTS ?? (existsSync(twitchCertificate) ? twitchCertificate : undefined),
  }
  const env = { KESTOVA_SERVICE_URL: address, ...(given ? {} : neighbours) }
  const host = startProgram('desktop/main', { args: process.argv.slice(2), env })
  host.once('exit', (code) => end(code ?? 1))
  host.once('message', () => {
    const seconds = ((performance.now() - startedAt) / 1000).toFixed(1)
    console.log(`Kestova is ready after ${seconds} s. Its service, and the same client for any browser: ${address}`)
  })
}

// Whoever reads the output may end first: `npm start | head` must not end Kestova.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
process.on('SIGINT', interrupt)
process.on('SIGTERM', interrupt)
process.on('SIGHUP', interrupt) // the terminal was closed

await waitForPredecessor()
installPackages() // after an update, a login or a link may be the first to start it
if (!(await buildPrograms()) || !(await buildClient())) process.exit(1)
const given = process.env.KESTOVA_SERVICE_URL
const { address, hasStarted } = given ? { address: given } : await startLocalService()

if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  await hasStarted
  console.log(`There is no display here for Kestova's window. Open ${address} in any browser instead.`)
} else {
  if (!existsSync(twitchCertificate)) await hasStarted // programs only load trusted certificates when they start
  startHost(address)
}
