// Starts Kestova: the local service, the host and its main window. They end together.
import { spawn } from 'node:child_process'
import { on, once } from 'node:events'
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { idOf, inTurn, newestBuild } from './build.mjs'
import { announceStart, findPort, isAlive, isRunning, isServiceRunning, wantedServicePort } from './earlier-starts.mjs'
import { takeOwnBuild } from './own-build.mjs'
import { trustingSystem } from './system-certificates.mjs'
import { update } from './update.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const LOCAL_TWITCH = 'https://127.0.0.1:4871'
/** Created by the service at its first start. */
const twitchCertificate = join(root, '.cache', 'twitch', 'certificate.pem')
/** One Ctrl+C arrives twice, from the terminal and from npm. One that comes later than this is a second one. */
const SAME_WISH_MS = 1000
/** How long a restart waits for the earlier start to end. */
const PREDECESSOR_MS = 10_000
/** A host that takes longer to react to anything hangs. */
const HUNG_MS = 15_000
const given = process.env.KESTOVA_SERVICE_URL
const startedAt = performance.now()
const children = []
/** The folder of the programs and pages that this start runs. */
let build = newestBuild
let host
let endingSince

/**
 * Starts one of our programs. It ends when its channel to this process closes, which also happens if this process
 * crashes.
 */
function startProgram(name, { args = [], env = {}, output = 'inherit' } = {}) {
  const child = spawn(process.execPath, [join(build, 'program', `${name}.js`), ...args], {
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
  while (performance.now() < until && isAlive(Number(pid))) await delay(100)
}

/** Uses the local service if it is running, otherwise starts it. Its address is known before it has started. */
async function startLocalService() {
  if (await isServiceRunning()) return { address: `http://127.0.0.1:${wantedServicePort}` }
  const port = (await findPort(wantedServicePort)) ?? (await findPort(0)) // some other program may have the usual one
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
  host = startProgram('desktop/main', { args: process.argv.slice(2), env })
  host.once('exit', (code) => end(code ?? 1))
}

async function hostTells(wanted) {
  for await (const [message] of on(host, 'message')) if (message === wanted) return
}

async function tellWhenReady(address) {
  await hostTells('page-loaded')
  const seconds = ((performance.now() - startedAt) / 1000).toFixed(1)
  console.log(`Kestova is ready after ${seconds} s. Its service, and the same client for any browser: ${address}`)
  console.log('Keep this terminal open while you play: closing it ends Kestova, and nothing would be recorded.')
}

/** A newer start wants to take this one's place. This ends it, and only returns if the player wants it to go on. */
async function giveWay() {
  if (!host?.connected) return new Promise(() => end(0))
  const hung = setTimeout(() => host.kill('SIGKILL'), HUNG_MS)
  hostTells('heard').then(() => clearTimeout(hung))
  host.send('give-way')
  await hostTells('staying')
}

/** Returns once another start would find the programs of this one. */
async function startPrograms() {
  const { address, hasStarted } = given ? { address: given } : await startLocalService()
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    await hasStarted
    console.log(`There is no display here for Kestova's window. Open ${address} in any browser instead.`)
    return
  }
  if (!existsSync(twitchCertificate)) await hasStarted // programs only load trusted certificates when they start
  startHost(address)
  void tellWhenReady(address)
  await Promise.all([hasStarted, hostTells('running')])
}

// Whoever reads the output may end first: `npm start | head` must not end Kestova.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
process.on('SIGINT', interrupt)
process.on('SIGTERM', interrupt)
process.on('SIGHUP', interrupt) // the terminal was closed

await waitForPredecessor()
// After an update, a login or a link may be the first to start it. If it runs already, only a start by hand replaces it:
// a link may be the end of a sign-in that the running program waits for.
const isByHand = !process.argv.some((argument) => argument === '--hidden' || argument.startsWith('kestova-desktop:'))
if (isByHand || !(await isRunning())) {
  if (!(await update())) process.exit(1)
  build = await takeOwnBuild()
}
await announceStart({ build: idOf(build), hasOwnBuild: build !== newestBuild, giveWay }).catch((error) => {
  console.warn(`Later starts will not find this one: ${error.message}`) // nor could they build, if the folder is read-only
})
// Of two starts at once, the second must find the first one's service, and not end it with its own.
await (given ? startPrograms() : inTurn('start', startPrograms)).catch((error) => {
  console.error(`Kestova cannot start: ${error.message}`) // the disk may be full
  end(1)
})
