// Brings a fresh clone, or one whose packages are out of date, to the point where Kestova runs. Plain Node, no packages.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const installedLock = join(root, 'node_modules', '.installed-lock')

/** What the program and its tests use of a Debian system: browser, media tool, a screen for tests, input, compilers. */
const systemPackages = [
  'chromium',
  'ffmpeg',
  'xvfb',
  'openbox',
  'xdg-utils',
  'xdotool',
  'x11-utils',
  'wmctrl',
  'imagemagick',
  'pulseaudio',
  'pulseaudio-utils',
  'libxtst6',
  'libxt6',
  'libxrandr2',
  'libsdl2-2.0-0',
  'fonts-noto-core',
  'fonts-noto-cjk',
  'g++',
  'cmake',
  'make',
  'python3',
]

function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  if (error || status !== 0) {
    console.error(`\n"${command} ${args.join(' ')}" failed${error ? `: ${error.message}` : ` with ${status}`}.`)
    process.exit(1)
  }
}

function missingSystemPackages() {
  const format = ['-W', '-f', '${binary:Package} ${db:Status-Status}\n']
  const { stdout, error } = spawnSync('dpkg-query', [...format, ...systemPackages], { encoding: 'utf8' })
  if (error) return undefined // not a Debian system
  const installed = new Set(
    stdout
      .split('\n')
      .filter((line) => line.endsWith(' installed'))
      .map((line) => line.split(/[: ]/)[0]),
  )
  return systemPackages.filter((name) => !installed.has(name))
}

function installSystemPackages() {
  const missing = missingSystemPackages()
  if (!missing?.length) return
  const install = ['install', '-y', '--no-install-recommends', ...missing]
  if (process.getuid?.() !== 0) {
    console.error(`Kestova needs some system packages. Install them with:\n\n  sudo apt-get ${install.join(' ')}\n`)
    process.exit(1)
  }
  console.log(`Installing system packages: ${missing.join(' ')}`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const quiet = { env, stdio: ['ignore', 'ignore', 'inherit'] }
  run('apt-get', ['update', '-q'], quiet)
  run('apt-get', install, quiet)
}

function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  if (existsSync(installedLock) && readFileSync(installedLock, 'utf8') === lock) return
  console.log('Installing packages')
  // What is there is only brought up to date: a Kestova that runs may still need it.
  const how = existsSync(dirname(installedLock)) ? ['install', '--no-save'] : ['ci']
  const env = { ...process.env }
  // Native packages without a ready build for this machine are compiled; Node's own headers may lie beside it.
  const nodeFolder = join(dirname(process.execPath), '..')
  if (existsSync(join(nodeFolder, 'include', 'node', 'node.h'))) env.npm_config_nodedir ??= nodeFolder
  run('npm', [...how, '--prefer-offline', '--loglevel=error'], { env, shell: process.platform === 'win32' })
  writeFileSync(installedLock, lock)
}

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Kestova needs Node 20.19 or newer; this is ${process.versions.node}.`)
  process.exit(1)
}
installSystemPackages()
installPackages()
