// Brings a fresh clone, or one whose packages are out of date, to the point where Kestova runs. Plain Node, no packages.
import { spawnSync } from 'node:child_process'
import { installSystemPackages } from './install.mjs'
import { updatePackages } from './update.mjs'

/**
 * The packages that the program and its tests need on Debian: browser, media tool, virtual screen, input and compilers.
 */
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

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Kestova needs Node 20.19 or newer; this is ${process.versions.node}.`)
  process.exit(1)
}
installSystemPackages(systemPackages)
if (process.platform === 'linux' && spawnSync('ffmpeg', ['-version']).error) {
  console.error('Kestova records and edits with ffmpeg. Install it with the package manager of your system.')
  process.exit(1)
}
if (!(await updatePackages())) process.exit(1)
