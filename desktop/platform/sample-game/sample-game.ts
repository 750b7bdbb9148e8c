// A small game that plays itself: a window with a moving picture and sound, for tests and for showing Kestova.
import { SAMPLE_GAME } from '../process-details.ts'
import { readMatchBeats } from './sample-match.ts'
import { createArena } from './arena.ts'
import { createSounds } from './sounds.ts'

const FRAME_MS = 1000 / 60

if (process.platform === 'win32') (await import('./own-program.windows.ts')).runAsOwnProgram()
// What the desktop, and Kestova, know this process by.
process.title = SAMPLE_GAME
process.env['SDL_VIDEO_X11_WMCLASS'] = SAMPLE_GAME

const { openGameWindow } =
  process.platform === 'win32' ? await import('./game-window.windows.ts') : await import('./game-window.ts')
const window = openGameWindow({ title: 'Kestova Sample Game', width: 960, height: 540 })
const arena = createArena(readMatchBeats())
const sounds = window.sdl && createSounds(window.sdl)
const openedAt = performance.now()

const timer = setInterval(() => {
  const atMs = performance.now() // since the process began, as the game events count too
  if (window.wantsToClose()) {
    clearInterval(timer)
    window.close()
    process.exit(0)
  }
  for (const beat of arena.advance(atMs)) sounds?.play(beat.what)
  sounds?.keepHumming(atMs - openedAt)
  window.draw(arena.boxes(atMs))
}, FRAME_MS)
