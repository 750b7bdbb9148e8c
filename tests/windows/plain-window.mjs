// Run by Node for Windows: a plain window, like one of a game or the browser. It stays open until its process ends.
import { createRequire } from 'node:module'
import { join } from 'node:path'

const koffi = createRequire(join(process.cwd(), 'package.json'))('koffi')
const [title, kind] = process.argv.slice(2)
const user32 = koffi.load('user32.dll')
const gdi32 = koffi.load('gdi32.dll')
const kernel32 = koffi.load('kernel32.dll')
// Has to come before any window or screen size is asked for. Otherwise Windows would scale the
// numbers on an enlarged screen, and they would no longer be real pixels.
user32.func('bool SetProcessDPIAware()')()

const COLORS = { game: 0xff0000, banner: 0x00ff00, main: 0x808080 }
const PAGE_COLOR = 0x0000ff
const FRAMED = 0x10cf0000
/**
 * As an unsigned number this is 0x90000000, a visible pop-up window without any frame. It is
 * written as a negative number with the same 32 bits.
 */
const BARE = -0x70000000
const LAYERED = 0x80000
const BY_OPACITY = 2
const CHILD = 0x50000000
/** The height of the title bar that the browser draws above the page. */
const TITLE_PIXELS = 31

koffi.struct('WindowClass', {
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
const moduleHandle = kernel32.func('void* GetModuleHandleW(str16 name)')
/**
 * Windows' own default procedure is passed by its address, so no message has to call back into
 * JavaScript.
 */
const procedure = kernel32.func('void* GetProcAddress(void* module, str name)')(
  moduleHandle('user32.dll'),
  'DefWindowProcW',
)
const register = user32.func('uint16_t RegisterClassW(WindowClass* description)')
const create = user32.func(
  'intptr_t CreateWindowExW(uint32_t extended, str16 name, str16 title, uint32_t style, int x, int y, int width, int height, intptr_t parent, void* menu, void* instance, void* own)',
)
const paint = gdi32.func('void* CreateSolidBrush(uint32_t color)')
const plain = { style: 0, classBytes: 0, windowBytes: 0, instance: null, icon: null, cursor: null, menuName: null }
register({ ...plain, procedure, background: paint(COLORS[kind]), className: 'KestovaPlain' })
// Only the main window gets a page in another colour than its frame, which makes it visible
// whether the title bar or the page is at a point.
register({
  ...plain,
  procedure,
  background: paint(kind === 'main' ? PAGE_COLOR : COLORS[kind]),
  className: 'Chrome_RenderWidgetHostHWND',
})

const metric = user32.func('int GetSystemMetrics(int which)')
/**
 * The game takes the whole screen from its upper left corner. The others get 300 by 200 pixels.
 */
const place = kind === 'game' ? [0, 0, metric(0), metric(1)] : [200, 200, 300, 200]
const window = create(
  kind === 'banner' ? LAYERED : 0,
  'KestovaPlain',
  title,
  kind === 'game' ? BARE : FRAMED,
  ...place,
  0,
  null,
  null,
  null,
)
// The page is far larger than its window, which cuts it off, so it still fills the window when
// that is sized or maximised.
if (kind !== 'game')
  create(0, 'Chrome_RenderWidgetHostHWND', '', CHILD, 0, TITLE_PIXELS, 2000, 2000, window, null, null, null)
if (kind === 'banner') {
  // Wine shows nothing of a window that another process has made transparent.
  const setOpacity = user32.func(
    'bool SetLayeredWindowAttributes(intptr_t window, uint32_t color, uint8_t opacity, uint32_t which)',
  )
  // An opacity of 255 is fully opaque. A layered window is not drawn at all until this has been
  // set once.
  setOpacity(window, 0, 255, BY_OPACITY)
}
// Takes the keyboard as a newly opened browser would, which is what the banner must be kept from
// doing to the game.
user32.func('bool SetForegroundWindow(intptr_t window)')(window)

const peek = user32.func('bool PeekMessageW(void* message, intptr_t window, uint32_t from, uint32_t to, uint32_t how)')
const dispatch = user32.func('intptr_t DispatchMessageW(void* message)')
const message = Buffer.alloc(48)
// Windows treats a window as hung if nobody fetches its messages. Each turn empties the queue, as
// the last argument of 1 removes what was read. The timer also keeps the process, and with it the
// window, alive.
setInterval(() => {
  while (peek(message, 0, 0, 0, 1)) dispatch(message)
}, 5)
