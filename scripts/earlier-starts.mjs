// Lets a start find earlier ones that still run from this folder, and asks them to end before their files are replaced.
import { createHmac, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { uptime } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const USUAL_PORT = 4870
export const wantedServicePort = Number(process.env.KESTOVA_SERVICE_PORT ?? USUAL_PORT)
const serviceData =
  process.env.KESTOVA_SERVICE_DATA ?? join(dirname(fileURLToPath(import.meta.url)), '../.cache/service')
/** The service keeps a secret here that only its user can read, and uses it to prove that it is the service. */
const runningService = join(serviceData, 'running')
/**
 * Each start that runs has a file here, named after its process: where to ask it to end, which build it runs, and whether
 * that is a copy of its own.
 */
const startsFolder = join(serviceData, 'starts')
/**
 * How long the program at the service's port may take to prove itself. On a busy machine the service takes seconds, and a
 * second one would overwrite its records.
 */
const PROOF_MS = 10_000
/** A program that has nothing to ask has ended within this time, even if it hangs. */
const USUAL_END_MS = 25_000

/** Whether the process that had this number then still runs. After a restart of the machine, others get the numbers. */
export function isAlive(pid, thenMs = Date.now()) {
  if (thenMs < Date.now() - uptime() * 1000) return false
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return error.code === 'EPERM' // it runs with other rights
  }
}

/** A free port: the wanted one if possible. 0 takes any. */
export async function findPort(wanted) {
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

export const isServiceRunning = async () =>
  (await findPort(wantedServicePort)) === undefined && isOwnService(wantedServicePort)

/**
 * Lets later starts find this one. `giveWay` ends it, and answers only if the player wants it to go on. It is asked over
 * a port, which works on every system, also between programs with and without administrator rights.
 */
export async function announceStart({ build, hasOwnBuild, giveWay }) {
  const key = randomUUID()
  const server = createServer((asking) => {
    asking.on('error', () => {})
    asking.once('data', async (words) => {
      if (words.toString() !== key) return asking.destroy()
      await giveWay()
      asking.end('staying')
    })
  })
  server.unref().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const file = join(startsFolder, `${process.pid}`)
  mkdirSync(startsFolder, { recursive: true })
  const { port } = server.address()
  writeFileSync(file, JSON.stringify({ port, key, build, hasOwnBuild }), { mode: 0o600 })
  process.once('exit', () => rmSync(file, { force: true }))
}

function findStarts() {
  if (!existsSync(startsFolder)) return []
  return readdirSync(startsFolder).flatMap((pid) => {
    const file = join(startsFolder, pid)
    try {
      if (isAlive(Number(pid), statSync(file).mtimeMs))
        return [{ pid, file, ...JSON.parse(readFileSync(file, 'utf8')) }]
      rmSync(file, { force: true }) // it was killed, or the machine was switched off
    } catch {
      // It has just ended, or is about to write its file.
    }
    return []
  })
}

/** Starts of versions that leave no file are only known by their service. */
export const isRunning = async () => findStarts().length > 0 || isServiceRunning()

/** Asks a start to end, and waits until it has. False if the player wants it to go on. */
async function hasEnded({ pid, file, port, key }) {
  const line = connect(port, '127.0.0.1')
  let answer = ''
  line.on('error', () => rmSync(file, { force: true })) // it has ended, and maybe another process has its number now
  line.on('connect', () => {
    console.log('An earlier version of Kestova is running, and ends now. If it asks about unsaved work, answer there.')
  })
  line.on('data', (words) => (answer += words))
  line.write(key)
  const patience = setTimeout(() => {
    console.log(`It has not ended yet. Maybe it has a question for you. Otherwise, end its process, ${pid}.`)
  }, USUAL_END_MS)
  await new Promise((closed) => line.once('close', closed)) // at the latest when its process ends
  clearTimeout(patience)
  return answer === ''
}

/**
 * Call this before something is replaced that a running Kestova needs, and before a newer one starts. Ends it as if its
 * player had quit, who may first be asked about unsaved work. Returns false if it goes on; then nothing may be replaced.
 * With `isForBuild`, those that no build changes are left alone; with `build`, those that run this very build.
 */
export async function makeWay({ isForBuild = false, build } = {}) {
  const starts = findStarts()
  if (starts.length === 0 && !build && (await isServiceRunning())) {
    console.error('An earlier version of Kestova is running, and has to be quit by hand. Then start the new one again.')
    return false
  }
  for (const start of starts) {
    const isLeftAlone = build ? start.build === build : isForBuild && start.hasOwnBuild
    if (isLeftAlone || (await hasEnded(start))) continue
    console.error('Kestova goes on running as it was, as you wanted. Try again once it may end.')
    return false
  }
  return true
}
