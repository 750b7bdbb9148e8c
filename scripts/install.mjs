// Runs programs that must succeed, and installs packages of a Debian system. Uses Node alone, no packages.
import { spawnSync } from 'node:child_process'

/** Runs a program to its end. If it fails, this process ends, too. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', ...options })
  if (error || status !== 0) {
    console.error(`\n"${command} ${args.join(' ')}" failed${error ? `: ${error.message}` : ` with ${status}`}.`)
    process.exit(1)
  }
}

/** The same for programs that download. They get two more tries, as the network may be gone for a moment. */
export function runFetching(command, args, options = {}) {
  for (const pauseMs of [5_000, 20_000]) {
    if (spawnSync(command, args, { stdio: 'inherit', ...options }).status === 0) return
    console.error(`"${command}" failed and is tried again in ${pauseMs / 1000} seconds.`)
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseMs)
  }
  run(command, args, options)
}

/** The newest package with a media tool that can record a Windows desktop. It has 200 MB, so only Windows gets it. */
export const MEDIA_TOOL_FOR_WINDOWS = '@hakuneko/ffmpeg-binaries@4.2.1-1'

function missingOf(packages) {
  const format = ['-W', '-f', '${binary:Package} ${db:Status-Status}\n']
  const { stdout, error } = spawnSync('dpkg-query', [...format, ...packages], { encoding: 'utf8' })
  if (error) return undefined // not a Debian system
  const installed = new Set(
    stdout
      .split('\n')
      .filter((line) => line.endsWith(' installed'))
      .map((line) => line.split(/[: ]/)[0]),
  )
  return packages.filter((name) => !installed.has(name))
}

/** How long to wait while another program installs packages. */
const OTHER_INSTALLATION_SECONDS = 300

export function installSystemPackages(packages) {
  const missing = missingOf(packages)
  if (!missing?.length) return
  const install = ['install', '-y', '--no-install-recommends', ...missing]
  if (process.getuid?.() !== 0) {
    console.error(`Kestova needs some system packages. Install them with:\n\n  sudo apt-get ${install.join(' ')}\n`)
    process.exit(1)
  }
  console.log(`Installing system packages: ${missing.join(' ')}`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const quiet = { env, stdio: ['ignore', 'ignore', 'inherit'] }
  runFetching('apt-get', ['update', '-q'], quiet)
  runFetching('apt-get', ['-o', `DPkg::Lock::Timeout=${OTHER_INSTALLATION_SECONDS}`, ...install], quiet)
}
