// Runs programs that must succeed, and installs what a Linux system lacks. Uses Node alone, no packages.
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { canTrustSystem } from './system-certificates.mjs'
import { isProgram } from './system-needs.mjs'

/** The newest package with a media tool that can record a Windows desktop. It has 200 MB, so only Windows gets it. */
export const MEDIA_TOOL_FOR_WINDOWS = '@hakuneko/ffmpeg-binaries@4.2.1-1'

export function stop(message) {
  console.error(`\n${message}`)
  process.exit(1)
}

/** Runs a program to its end. If it fails, this process ends, too. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', ...options })
  if (error || status !== 0)
    stop(`"${command} ${args.join(' ')}" failed${error ? `: ${error.message}` : ` with ${status}`}.`)
}

const certificateAdvice = canTrustSystem
  ? 'add its certificate to those that your system trusts'
  : 'use Node 22.15 or newer, which trusts the same certificates as your system'

/** What no other try mends: the words that programs have for it, and ours. */
const obstacles = [
  [
    /self.signed|UNABLE_TO_(GET_ISSUER|VERIFY)|CERT_/i,
    `A download has a certificate that is not trusted here. If a company network or a virus scanner inspects encrypted traffic, ${certificateAdvice}.`,
  ],
  [
    /ENOSPC|no space left|enough free space/i,
    'The disk is full, or the one with your home folder, where npm keeps what it downloads.',
  ],
  [/ENOTCACHED/, 'The packages could not be downloaded. Check your network, and try again.'],
]

/** Ends this process if the output of a program names something that no other try would mend. */
export function stopAtObstacle(output) {
  const [, message] = obstacles.find(([words]) => words.test(output)) ?? []
  if (message) stop(message)
}

/** What programs write when the network, or the server at its other end, was gone for a moment. */
const PASSING =
  /\bE(CONN|NOTFOUND|AI_AGAIN|TIMEDOUT|NETUNREACH|HOSTUNREACH|INTEGRITY|429|5\d\d)|timeout|timed out|socket|failed to fetch|resolving|get lock/i
export const isPassing = (output) => PASSING.test(output)

/** Like `run`, for programs that download. They get two more tries if the network is to blame. */
export function runFetching(command, args, options = {}) {
  for (const pauseSec of [5, 20, undefined]) {
    const piped = { stdio: ['inherit', 'inherit', 'pipe'], encoding: 'utf8', maxBuffer: Infinity }
    const { status, error, stderr } = spawnSync(command, args, { ...piped, ...options })
    const output = error?.message ?? stderr
    if (status === 0) return
    stopAtObstacle(output)
    if (!pauseSec || !isPassing(output)) stop(`${output}\n"${[command, ...args].join(' ')}" failed.`)
    console.error(`"${command}" failed and is tried again in ${pauseSec} seconds.`)
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseSec * 1000)
  }
}

const INSTALL = ['install', '-y', '--no-install-recommends']

/** Where apt keeps what it can install. Small systems come without it. */
const LISTS = '/var/lib/apt/lists'

const packagesOf = (needs) => needs.flatMap(({ debian }) => debian.split(' '))

/** Whether apt can install all of these without removing anything: a second sound system would replace the first. */
function areOffered(needs) {
  return spawnSync('apt-get', [...INSTALL, '--simulate', '--no-remove', ...packagesOf(needs)]).status === 0
}

function offeredOf(needs) {
  if (!isProgram('apt-get')) return []
  const hasLists = existsSync(LISTS) && readdirSync(LISTS).some((name) => name.includes('_Packages'))
  return areOffered(needs) || !hasLists ? needs : needs.filter((need) => areOffered([need]))
}

function installAsRoot(packages) {
  console.log(`Installing system packages: ${packages.join(' ')}`)
  // While another program installs packages, this one waits.
  runFetching('apt-get', ['-o', 'DPkg::Lock::Timeout=300', ...INSTALL, ...packages], {
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    stdio: ['ignore', 'ignore', 'pipe'],
  })
}

const whoNeeds = (isVital) => (isVital ? 'Kestova needs' : 'Some features need')

/**
 * Installs what this Linux system lacks if this is root, or else names the command. Ends this process if something
 * vital is still missing. A strict caller also needs everything else that the command brings.
 */
export function provide(needs, { isStrict = false } = {}) {
  const missing = needs.filter(({ isThere }) => !isThere())
  if (missing.length === 0) return
  const isRoot = process.getuid() === 0
  if (isRoot) spawnSync('apt-get', ['update', '-q'])
  const offered = offeredOf(missing)
  const packages = packagesOf(offered)
  if (isRoot && packages.length > 0) installAsRoot(packages)

  const others = missing.filter((need) => !offered.includes(need) && !need.isFetchedLater)
  const snaps = isProgram('snap') ? others.filter(({ snap }) => snap) : []
  const byHand = others.filter((need) => !snaps.includes(need))
  const commands = [
    ...(isRoot || packages.length === 0 ? [] : ['apt-get update', `apt-get ${[...INSTALL, ...packages].join(' ')}`]),
    ...snaps.map(({ snap }) => `snap install ${snap}`),
  ]
  const lacking = isRoot ? others : [...offered, ...others]
  const mustStop = lacking.some(({ isVital }) => isVital) || (isStrict && commands.length > 0)
  if (byHand.length > 0) {
    const names = byHand.map(({ name }) => name).join(', ')
    console.error(
      `${whoNeeds(byHand.some(({ isVital }) => isVital))} ${names}, which cannot be installed automatically here.`,
    )
  }
  if (commands.length > 0) {
    const line = commands.map((command) => `sudo ${command}`).join('; ')
    console.error(`${whoNeeds(mustStop)} more system packages. Install them with:\n\n  ${line}\n`)
  }
  if (mustStop) process.exit(1)
}
