// Runs as a process of its own: the icon beside the clock of Windows, and its menu.
import { readFileSync } from 'node:fs'
import koffi from 'koffi'
import type { TrayMenuItem } from '../runtime.ts'
import type { TrayReply, TrayRequest } from './tray.windows.ts'

const CLASS = 'KestovaTray'
/**
 * The longest that a click usually waits before it is noticed, as messages are fetched by a timer.
 */
const LOOK_EVERY_MS = 50
const REMOVE_MESSAGE = 1
const MESSAGE_BYTES = 48
const NOTHING = 0
/**
 * Lies in the range that Windows leaves to programs, so no message of the system has this number.
 */
const ICON_MESSAGE = 0x8001
const LEFT_BUTTON_UP = 0x202
const RIGHT_BUTTON_UP = 0x205

const ADD = 0
const CHANGE = 1
const DELETE = 2
const ADD_AGAIN_MS = 2000
const ALLOW = 1
/**
 * The sum of three flags, 1 for the message, 2 for the icon and 4 for the tip; without its flag a
 * field is ignored.
 */
const HAS_MESSAGE_ICON_AND_TIP = 7
const SMALL_ICON_WIDTH = 49
const ICON_FORMAT = 0x30000
/**
 * One less than the field holds, which leaves room for the closing zero.
 */
const MAX_TIP_CHARACTERS = 127

const CHECKED = 8
const SEPARATOR = 0x800
/**
 * Makes TrackPopupMenu return the chosen id instead of sending it to the window as a message.
 */
const ANSWER_THE_CHOICE = 0x180
const ANY_PROCESS = 0xffffffff

const user32 = koffi.load('user32.dll')
koffi.proto('intptr_t OnMessage(intptr_t window, uint32_t message, uintptr_t first, intptr_t second)')
koffi.struct('WindowClass', {
  style: 'uint32_t',
  onMessage: 'OnMessage*',
  classBytes: 'int',
  windowBytes: 'int',
  instance: 'void*',
  icon: 'void*',
  cursor: 'void*',
  background: 'void*',
  menuName: 'str16',
  className: 'str16',
})
koffi.struct('NotifyIcon', {
  size: 'uint32_t',
  window: 'intptr_t',
  id: 'uint32_t',
  flags: 'uint32_t',
  message: 'uint32_t',
  icon: 'intptr_t',
  tip: koffi.array('char16_t', MAX_TIP_CHARACTERS + 1),
  // Fields for states, balloons and names, which aren't used.
  rest: koffi.array('uint8_t', 680),
})
koffi.struct('ScreenPoint', { x: 'int32_t', y: 'int32_t' })
const notifyIcon = koffi.load('shell32.dll').func('bool Shell_NotifyIconW(uint32_t what, NotifyIcon* icon)')
const defaultAnswer = user32.func(
  'intptr_t DefWindowProcW(intptr_t window, uint32_t message, uintptr_t first, intptr_t second)',
)
const peekMessage = user32.func(
  'bool PeekMessageW(void* message, intptr_t window, uint32_t from, uint32_t to, uint32_t how)',
)
const dispatchMessage = user32.func('intptr_t DispatchMessageW(void* message)')
const postMessage = user32.func(
  'bool PostMessageW(intptr_t window, uint32_t message, uintptr_t first, intptr_t second)',
)
const createMenu = user32.func('intptr_t CreatePopupMenu()')
const appendMenu = user32.func('bool AppendMenuW(intptr_t menu, uint32_t flags, uintptr_t id, str16 text)')
const destroyMenu = user32.func('bool DestroyMenu(intptr_t menu)')
const trackMenu = user32.func(
  'int TrackPopupMenu(intptr_t menu, uint32_t flags, int x, int y, int reserved, intptr_t window, void* area)',
)
const getCursor = user32.func('bool GetCursorPos(_Out_ ScreenPoint* point)')
const setForeground = user32.func('bool SetForegroundWindow(intptr_t window)')
// From here on, sizes and cursor positions are real pixels, not ones scaled for an unaware
// program.
user32.func('bool SetProcessDPIAware()')()

let items: readonly TrayMenuItem[] = []
let icon: object | undefined
let wantsMenu = false

const allowForeground = user32.func('bool AllowSetForegroundWindow(uint32_t process)')
/** Each reply follows a click, after which Windows lets only this process bring a window to the front. */
function reply(message: TrayReply) {
  allowForeground(ANY_PROCESS)
  process.send?.(message)
}

/** The message that the taskbar sends after a restart, when all icons must be added again. */
const taskbarCreated = user32.func('uint32_t RegisterWindowMessageW(str16 name)')('TaskbarCreated') as number

/**
 * A right click is only noted here: the menu blocks until it is closed, so the timer opens it
 * after the waiting messages are handled.
 */
function onMessage(window: number, message: number, first: number, second: number): number {
  if (message === ICON_MESSAGE && second === LEFT_BUTTON_UP) reply({ kind: 'open' })
  if (message === ICON_MESSAGE && second === RIGHT_BUTTON_UP) wantsMenu = true
  if (message === taskbarCreated) addIcon()
  return defaultAnswer(window, message, first, second) as number
}

/**
 * The window is never shown. It exists to receive messages, and has no parent because Windows
 * sends the taskbar's broadcast to top-level windows only.
 */
function openWindow() {
  const plain = { style: 0, classBytes: 0, windowBytes: 0, instance: null, icon: null, cursor: null, background: null }
  const register = user32.func('uint16_t RegisterClassW(WindowClass* description)')
  // The registered callback is never released, since Windows calls it for as long as the window
  // lives.
  register({
    ...plain,
    menuName: null,
    className: CLASS,
    onMessage: koffi.register(onMessage, koffi.pointer('OnMessage')),
  })
  const create = user32.func(
    'intptr_t CreateWindowExW(uint32_t extended, str16 name, str16 title, uint32_t style, int x, int y, int width, int height, void* parent, void* menu, void* instance, void* own)',
  )
  return create(0, CLASS, 'Kestova', 0, 0, 0, 0, 0, null, null, null, null) as number
}
/**
 * Windows calls onMessage while it is still creating the window, so taskbarCreated must have its
 * value by now.
 */
const window = openWindow()
// Without this, a program with administrator rights doesn't receive the taskbar's messages.
user32.func('bool ChangeWindowMessageFilterEx(intptr_t window, uint32_t message, uint32_t how, void* status)')(
  window,
  taskbarCreated,
  ALLOW,
  null,
)

/** At a login the taskbar may not be there yet, or take the icon without saying so in time. */
function addIcon() {
  // Adding fails if the icon is already there, but changing it then succeeds. Only when both fail
  // is there no icon yet, and another try follows.
  if (!icon || notifyIcon(ADD, icon) || notifyIcon(CHANGE, icon)) return
  setTimeout(addIcon, ADD_AGAIN_MS)
}

function show({ iconPath, tooltip }: Extract<TrayRequest, { kind: 'show' }>) {
  const picture = readFileSync(iconPath)
  const size = user32.func('int GetSystemMetrics(int what)')(SMALL_ICON_WIDTH) as number
  const createIcon = user32.func(
    'intptr_t CreateIconFromResourceEx(void* bits, uint32_t bytes, bool isIcon, uint32_t version, int width, int height, uint32_t flags)',
  )
  // The window and the id together name the icon, so a later request to show changes this one
  // instead of adding a second.
  icon = {
    size: koffi.sizeof('NotifyIcon'),
    window,
    id: 1,
    flags: HAS_MESSAGE_ICON_AND_TIP,
    message: ICON_MESSAGE,
    icon: createIcon(picture, picture.length, true, ICON_FORMAT, size, size, 0) as number,
    tip: tooltip.slice(0, MAX_TIP_CHARACTERS),
    rest: [],
  }
  addIcon()
}

/** Returns when the menu is closed. */
function showMenu() {
  const menu = createMenu() as number
  // Ids start at 1 because 0 means that nothing was chosen: the item at place 2 gets id 3, and a
  // choice of 3 is reported as place 2. A single "&" would mark a key, so it is doubled.
  for (const [place, { kind, label = '', checked }] of items.entries())
    if (kind === 'separator') appendMenu(menu, SEPARATOR, 0, null)
    else appendMenu(menu, checked ? CHECKED : 0, place + 1, label.replaceAll('&', '&&'))
  const point = { x: 0, y: 0 }
  getCursor(point)
  setForeground(window) // else it would stay open when its user clicks elsewhere
  // Stops all JavaScript of this process except onMessage until the menu closes, so a new list of
  // items can't arrive between the menu and the choice.
  const chosen = trackMenu(menu, ANSWER_THE_CHOICE, point.x, point.y, 0, window, null) as number
  // An empty message makes Windows complete the switch to this window; otherwise the next menu may
  // vanish as soon as it opens.
  postMessage(window, NOTHING, 0, 0)
  destroyMenu(menu)
  if (chosen > 0) reply({ kind: 'clicked', place: chosen - 1 })
}

const message = Buffer.alloc(MESSAGE_BYTES)
// Node doesn't fetch window messages by itself, so without this loop neither clicks nor the
// taskbar's restart would reach onMessage.
setInterval(() => {
  while (peekMessage(message, 0, 0, 0, REMOVE_MESSAGE)) dispatchMessage(message)
  if (!wantsMenu) return
  // Cleared first, because messages still arrive while the menu is open and may ask for it again.
  wantsMenu = false
  showMenu()
}, LOOK_EVERY_MS)

process.on('message', (request: TrayRequest) => {
  if (request.kind === 'show') show(request)
  else items = request.items
})
// The program that started this process has gone or let go of it. An icon that isn't deleted would
// stay until the pointer moves over it.
process.on('disconnect', () => {
  if (icon) notifyIcon(DELETE, icon)
  process.exit()
})
