/*
 * Opens a window through Windows' own user32 and gdi32 and paints boxes into it. Boxes are first
 * filled into a bitmap in memory, which is then copied to the window in one go, so half-drawn
 * pictures don't show. The window's messages are handled by the system's default procedure, and
 * wantsToClose has to be called regularly to pass them on. The returned object has no sdl, so the
 * sample game makes no sounds with it.
 */
import koffi from 'koffi'
import type { Box, GameWindow, GameWindowOptions } from './game-window.ts'

const CLASS = 'KestovaSampleGame'
const VISIBLE_WITH_FRAME = 0x10cf0000
/**
 * The position parameters are signed, so the bit pattern 0x80000000 is written as a negative
 * number.
 */
const PLACE_OF_ITS_CHOICE = -0x80000000
const REMOVE_MESSAGE = 1
const MESSAGE_BYTES = 48
const COPY = 0x00cc0020

interface Rect {
  left: number
  top: number
  right: number
  bottom: number
}

/** Windows counts blue first. */
const colorRef = (color: number) => ((color & 0xff) << 16) | (color & 0xff00) | (color >> 16)

/** A window of the system's own making: there is no SDL2 on a Windows machine unless a game brings it. */
export function openGameWindow({ title, width, height }: GameWindowOptions): GameWindow {
  const user32 = koffi.load('user32.dll')
  const gdi32 = koffi.load('gdi32.dll')
  const kernel32 = koffi.load('kernel32.dll')
  koffi.struct('RECT', { left: 'int', top: 'int', right: 'int', bottom: 'int' })
  koffi.struct('WNDCLASSW', {
    style: 'uint32_t',
    procedure: 'void*',
    classBytes: 'int',
    windowBytes: 'int',
    instance: 'void*',
    icon: 'void*',
    cursor: 'void*',
    background: 'void*',
    menuName: 'str16',
    className: 'str16',
  })
  // Before anything else: else Windows would draw a small picture and enlarge it.
  user32.func('bool SetProcessDPIAware()')()

  const moduleHandle = kernel32.func('void* GetModuleHandleW(str16 name)')
  const instance: unknown = moduleHandle(null)
  // The address of the system's own procedure goes straight into the window class, so no
  // JavaScript callback has to be called from native code.
  const procedure: unknown = kernel32.func('void* GetProcAddress(void* module, str name)')(
    moduleHandle('user32.dll'),
    'DefWindowProcW',
  )
  const plain = { style: 0, classBytes: 0, windowBytes: 0, icon: null, cursor: null, background: null, menuName: null }
  user32.func('uint16_t RegisterClassW(WNDCLASSW* description)')({ ...plain, procedure, instance, className: CLASS })

  // AdjustWindowRect widens this rectangle in place by title bar and borders. Its left and top can
  // become negative, which is why the outer size is taken as a difference below.
  const frame = { left: 0, top: 0, right: width, bottom: height }
  user32.func('bool AdjustWindowRect(_Inout_ RECT* frame, uint32_t style, bool hasMenu)')(
    frame,
    VISIBLE_WITH_FRAME,
    false,
  )
  const create = user32.func(
    'void* CreateWindowExW(uint32_t more, str16 name, str16 title, uint32_t style, int x, int y, int width, int height, void* parent, void* menu, void* instance, void* own)',
  )
  const place = [PLACE_OF_ITS_CHOICE, PLACE_OF_ITS_CHOICE, frame.right - frame.left, frame.bottom - frame.top]
  const window: unknown = create(0, CLASS, title, VISIBLE_WITH_FRAME, ...place, null, null, instance, null)
  if (!window) throw new Error('the sample game cannot open a window')
  user32.func('bool SetForegroundWindow(void* window)')(window)

  const screen: unknown = user32.func('void* GetDC(void* window)')(window)
  const picture: unknown = gdi32.func('void* CreateCompatibleDC(void* like)')(screen)
  // Made to match the window's context, not the memory one: a new memory context holds a single
  // monochrome pixel, and a bitmap like it would have no colors.
  const bitmap: unknown = gdi32.func('void* CreateCompatibleBitmap(void* like, int width, int height)')(
    screen,
    width,
    height,
  )
  // Until the bitmap is selected, drawing into the memory context has nowhere to go.
  gdi32.func('void* SelectObject(void* target, void* what)')(picture, bitmap)
  const createBrush = gdi32.func('void* CreateSolidBrush(uint32_t color)')
  const fillRect = user32.func('int FillRect(void* target, RECT* where, void* brush)')
  const clientRect = user32.func('bool GetClientRect(void* window, _Out_ RECT* size)')
  const copy = gdi32.func(
    'bool StretchBlt(void* to, int x, int y, int width, int height, void* from, int fromX, int fromY, int fromWidth, int fromHeight, uint32_t how)',
  )
  const peekMessage = user32.func(
    'bool PeekMessageW(void* message, void* window, uint32_t from, uint32_t to, uint32_t how)',
  )
  const dispatchMessage = user32.func('intptr_t DispatchMessageW(void* message)')
  const isWindow = user32.func('bool IsWindow(void* window)')
  const destroy = user32.func('bool DestroyWindow(void* window)')
  const message = Buffer.alloc(MESSAGE_BYTES)
  const brushes = new Map<number, unknown>()

  // Keeps one brush per color for as long as the window lives. A new one for each box would soon
  // use up the graphics objects that a process may have.
  function brushOf(color: number) {
    const known = brushes.get(color)
    if (known) return known
    const brush: unknown = createBrush(colorRef(color))
    brushes.set(color, brush)
    return brush
  }

  function fill({ x, y, width: w, height: h, color }: Box) {
    // The right and bottom edges are counted from the rounded corner, so a moving box keeps its
    // size: x 10.5 and width 28 give 11 to 39.
    const [left, top] = [Math.round(x), Math.round(y)]
    fillRect(picture, { left, top, right: left + Math.round(w), bottom: top + Math.round(h) }, brushOf(color))
  }

  return {
    draw(boxes) {
      for (const box of boxes) fill(box)
      // Asked anew for each picture, since the window may have been resized; the bitmap keeps its
      // size and is stretched to fit.
      const size = {} as Rect
      clientRect(window, size)
      copy(screen, 0, 0, size.right, size.bottom, picture, 0, 0, width, height, COPY)
    },
    wantsToClose() {
      // No window is named, so this takes all of the thread's messages. The default procedure
      // answers a close message by destroying the window, which the check after the loop then
      // notices.
      while (peekMessage(message, null, 0, 0, REMOVE_MESSAGE)) dispatchMessage(message)
      return !isWindow(window)
    },
    close: () => void destroy(window),
  }
}
