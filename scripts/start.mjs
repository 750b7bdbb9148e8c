// Starts Kestova: the local service, the host and its main window. They end together.
import { spawn } from 'node:child_process'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { buildClient } from './build.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const startedAt = performance.now()
const children = []
let ending = false

/** A TypeScript program of ours. It hears of our end, however sudden, by its channel closing. */
function startProgram(file, { args = [], env = {}, output = 'inherit' } = {}) {
  const child = spawn(process.execPath, ['--import', 'tsx', file, ...args], {
    cwd: root,
    env: { ...process.env, ...env },
    stdio: ['ignore', output, 'inherit', 'ipc'],
  })
  children.push(child)
  return child
}

function end(code) {
  if (ending) return
  ending = true
  for (const child of children) child.kill('SIGTERM')
  const gone = children.map((child) => child.exitCode !== null || new Promise((done) => child.once('exit', done)))
  Promise.all(gone).then(() => process.exit(code))
}

/** The address of the local service: the one that runs already, or a new one. */
async function startLocalService() {
  const port = process.env.KESTOVA_SERVICE_PORT ?? '4870'
  const running = `http://127.0.0.1:${port}`
  const answer = port !== '0' && (await fetch(`${running}/kestova-config.json`).catch(() => undefined))
  if (answer?.ok) return running

  const service = startProgram('standins/service/main.ts', { output: 'pipe' })
  service.once('exit', (code) => end(code || 1))
  return new Promise((found) => {
    createInterface({ input: service.stdout }).on('line', (line) => {
      const address = /^Kestova service at (\S+)/.exec(line)?.[1]
      if (address) found(address)
      else console.log(line)
    })
  })
}

process.on('SIGINT', () => end(0))
process.on('SIGTERM', () => end(0))

const serviceStarts = process.env.KESTOVA_SERVICE_URL ?? startLocalService()
if (!buildClient()) end(1)
const service = await serviceStarts

if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.log(`There is no display here for Kestova's window. Open ${service} in any browser instead.`)
} else {
  const host = startProgram('desktop/main.ts', { args: process.argv.slice(2), env: { KESTOVA_SERVICE_URL: service } })
  let ready = false
  host.once('exit', (code) => {
    if (!ready && code === 0) console.log('Kestova was running already; its window is in front.')
    end(code ?? 1)
  })
  host.once('message', () => {
    ready = true
    const seconds = ((performance.now() - startedAt) / 1000).toFixed(1)
    console.log(`Kestova is ready after ${seconds} s. Its service, and the same client for any browser: ${service}`)
  })
}
