/*
 * Opens a window through SDL and paints it with filled boxes, picture after picture. Opening binds
 * the library's functions, starts SDL, then makes the window and its renderer, which the returned
 * methods share. Each draw clears the renderer, fills the boxes in the order given, so later ones
 * cover earlier ones, and presents the result.
 */
import koffi from 'koffi'
import { loadSdl, type Sdl } from '../input/sdl.ts'

const VIDEO_AND_SOUND = 0x20 | 0x10
const CENTERED = 0x2fff0000
const RESIZABLE = 0x20
const QUIT_EVENT = 0x100
const EVENT_BYTES = 56

export interface Box {
  x: number
  y: number
  width: number
  height: number
  /** Red, green and blue in one number, as in a style sheet. */
  color: number
}

export interface GameWindowOptions {
  title: string
  width: number
  height: number
}

export interface GameWindow {
  /** Plays the game's sounds too, where it is there. */
  readonly sdl?: Sdl
  draw(boxes: Iterable<Box>): void
  wantsToClose(): boolean
  close(): void
}

export function openGameWindow({ title, width, height }: GameWindowOptions): GameWindow {
  const sdl = loadSdl()
  // Registers the type by name, so it has to come before the SDL_RenderFillRect prototype that
  // mentions it.
  koffi.struct('SDL_Rect', { x: 'int', y: 'int', w: 'int', h: 'int' })
  const createWindow = sdl('void* SDL_CreateWindow(str, int, int, int, int, uint32_t)')
  const createRenderer = sdl('void* SDL_CreateRenderer(void*, int, uint32_t)')
  const setColor = sdl('int SDL_SetRenderDrawColor(void*, uint8_t, uint8_t, uint8_t, uint8_t)')
  const clear = sdl('int SDL_RenderClear(void*)')
  const fillRect = sdl('int SDL_RenderFillRect(void*, SDL_Rect*)')
  const present = sdl('void SDL_RenderPresent(void*)')
  const pollEvent = sdl('int SDL_PollEvent(void*)')
  const lastError = sdl('str SDL_GetError()')
  const quit = sdl('void SDL_Quit()')

  sdl('int SDL_SetHint(str, str)')('SDL_NO_SIGNAL_HANDLERS', '1')
  // The second try leaves sound out: a machine without a sound device still gets its window, and
  // only when both fail does opening fail.
  if (sdl('int SDL_Init(uint32_t)')(VIDEO_AND_SOUND) !== 0 && sdl('int SDL_Init(uint32_t)')(0x20) !== 0)
    throw new Error(`the sample game cannot open a window: ${lastError()}`)
  const window: unknown = createWindow(title, CENTERED, CENTERED, width, height, RESIZABLE)
  // Without a window this stays empty as well, so one check covers both failures.
  const renderer: unknown = window && createRenderer(window, -1, 0)
  if (!renderer) throw new Error(`the sample game cannot open a window: ${lastError()}`)
  sdl('int SDL_RenderSetLogicalSize(void*, int, int)')(renderer, width, height) // the picture grows with the window
  sdl('int SDL_ShowCursor(int)')(0) // it plays itself: a pointer would only stand in its clips
  const event = Buffer.alloc(EVENT_BYTES)

  return {
    sdl,
    draw(boxes) {
      setColor(renderer, 0, 0, 0, 0xff)
      clear(renderer) // also what lies beside the picture in a window of another shape
      for (const { x, y, width: w, height: h, color } of boxes) {
        // For 0xb06bff this sets red 0xb0, green 0x6b and blue 0xff.
        setColor(renderer, color >> 16, (color >> 8) & 0xff, color & 0xff, 0xff)
        fillRect(renderer, { x: Math.round(x), y: Math.round(y), w: Math.round(w), h: Math.round(h) })
      }
      present(renderer)
    },
    wantsToClose() {
      // Empties the queue, each event overwriting the same buffer, and stops early at a quit
      // event.
      while (pollEvent(event) === 1) if (event.readUInt32LE(0) === QUIT_EVENT) return true
      return false
    },
    close: () => void quit(),
  }
}
