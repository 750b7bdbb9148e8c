// Brings a fresh clone, or one whose packages are out of date, to the point where Kestova runs. Plain Node, no packages.
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { installSystemPackages, MEDIA_TOOL_FOR_WINDOWS, runFetching } from './install.mjs'
import { trustingSystem } from './system-certificates.mjs'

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

function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  if (existsSync(installedLock) && readFileSync(installedLock, 'utf8') === lock) return
  console.log('Installing packages')
  // What is there is only brought up to date: a Kestova that runs may still need it.
  const how = existsSync(dirname(installedLock)) ? ['install', '--no-save'] : ['ci']
  // The sound models run on the processor; what drives graphics cards would be a download of its own.
  const env = { ...trustingSystem(), ONNXRUNTIME_NODE_INSTALL: 'skip' }
  // Native packages without a ready build for this machine are compiled; Node's own headers may lie beside it.
  const nodeFolder = join(dirname(process.execPath), '..')
  if (existsSync(join(nodeFolder, 'include', 'node', 'node.h'))) env.npm_config_nodedir ??= nodeFolder
  const isWindows = process.platform === 'win32'
  const options = { cwd: root, env, shell: isWindows }
  runFetching('npm', [...how, '--prefer-offline', '--loglevel=error'], options)
  if (isWindows) runFetching('npm', ['install', '--no-save', '--loglevel=error', MEDIA_TOOL_FOR_WINDOWS], options)
  writeFileSync(installedLock, lock)
}

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Kestova needs Node 20.19 or newer; this is ${process.versions.node}.`)
  process.exit(1)
}
installSystemPackages(systemPackages)
installPackages()
