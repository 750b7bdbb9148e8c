// What Kestova and its tests need of a Linux system, and the Debian packages that bring it. Uses Node alone, no packages.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, resolve } from 'node:path'

export const isProgram = (name) =>
  process.env.PATH.split(delimiter).some((folder) => folder && existsSync(resolve(folder, name)))

/** Asks the system's own loader. It refuses every library that isn't made for Node, but only after it has found it. */
function isLibrary(name) {
  try {
    process.dlopen({ exports: {} }, name)
    return true
  } catch (error) {
    return error.message.includes('did not self-register')
  }
}

const hasFontFor = (language) => Boolean(spawnSync('fc-list', [`:lang=${language}`]).stdout?.length)

const program = (name, debian = name) => ({ name, debian, isThere: () => isProgram(name) })
const library = (name, debian) => ({ name, debian, isThere: () => isLibrary(name) })
const font = (writing, language, debian) => ({
  name: `a font for ${writing}`,
  debian,
  isThere: () => hasFontFor(language),
})

const browserNames = JSON.parse(
  readFileSync(new URL('../desktop/runtime/browser/browser-names.json', import.meta.url), 'utf8'),
)
const browserName = process.env.KESTOVA_BROWSER || browserNames.find(isProgram)

/** Where users can't make a sandbox themselves, Chromium only starts with the one from another package. */
const hasSandbox =
  process.platform !== 'linux' ||
  process.getuid() === 0 ||
  existsSync('/usr/lib/chromium/chrome-sandbox') ||
  spawnSync('unshare', ['--user', 'true']).status === 0
const browser = {
  name: 'a browser (Chromium, Chrome or Edge)',
  debian: hasSandbox ? 'chromium' : 'chromium chromium-sandbox',
  snap: 'chromium', // Ubuntu has it only there
  isThere: () => Boolean(browserName),
}
/** Only Debian keeps Chromium's sandbox in another package. A snap, for example, brings its own. */
const isDebianChromium = browserName === 'chromium' && existsSync('/usr/lib/chromium')
const sandbox = { ...program('chromium-sandbox'), isThere: () => hasSandbox || !isDebianChromium }
const vital = (need) => ({ ...need, isVital: true })
const mediaTool = vital(program('ffmpeg'))

/** For keys, controllers, sound, screens, links, captions and texts. The rest of Kestova works without them. */
const features = [
  library('libXt.so.6', 'libxt6'),
  library('libXtst.so.6', 'libxtst6'),
  library('libXrandr.so.2', 'libxrandr2'),
  library('libSDL2-2.0.so.0', 'libsdl2-2.0-0'),
  program('pactl', 'pulseaudio-utils'),
  program('xdpyinfo', 'x11-utils'),
  program('xdg-open', 'xdg-utils'),
  program('c++', 'g++'),
  program('cmake'),
  program('make'),
  program('fc-list', 'fontconfig'),
  font('emojis', 'und-zsye', 'fonts-noto-color-emoji'),
  font('Chinese and Japanese', 'ja', 'fonts-noto-cjk'),
  font('Hindi and others', 'hi', 'fonts-noto-core'),
]

const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/** Without a display, `npm start` only runs the local service. */
export const needsOfStart = hasDisplay ? [mediaTool, vital(browser), vital(sandbox), ...features] : [mediaTool]

export const needsOfTests = [
  mediaTool,
  { ...browser, isFetchedLater: true },
  sandbox,
  ...features,
  program('Xvfb', 'xvfb'),
  program('openbox'),
  program('pulseaudio'),
  program('python3'), // compiles a package of which there may be no ready build
  program('wmctrl'),
  program('xdotool'),
]

export const needsOfWindowsTests = [vital(program('wine')), vital(program('ld', 'binutils'))]
