import koffi from 'koffi'

/** The window functions of Windows. A window is a number here, and a text is filled in as UTF-16. */

export interface Corners {
  left: number
  top: number
  right: number
  bottom: number
}

export interface MonitorInfo {
  size: number
  whole: Corners
  /** Without the taskbar. */
  work: Corners
  flags: number
  device: string
}

const PER_MONITOR_AWARE = -4
const ATTRIBUTE_CLOAKED = 14

const user32 = koffi.load('user32.dll')
const dwmapi = koffi.load('dwmapi.dll')

// Before any other call: Windows would otherwise answer in the enlarged pixels of a scaled screen.
user32.func('bool SetProcessDpiAwarenessContext(intptr_t context)')(PER_MONITOR_AWARE)

koffi.struct('Corners', { left: 'int32_t', top: 'int32_t', right: 'int32_t', bottom: 'int32_t' })
koffi.struct('Point', { x: 'int32_t', y: 'int32_t' })
koffi.struct('MonitorInfo', {
  size: 'uint32_t',
  whole: 'Corners',
  work: 'Corners',
  flags: 'uint32_t',
  device: koffi.array('char16_t', 32),
})
koffi.proto('bool EachWindow(intptr_t window, intptr_t own)')
koffi.proto('bool EachMonitor(intptr_t monitor, intptr_t context, void* corners, intptr_t own)')

const getWindowAttribute = dwmapi.func(
  'int32_t DwmGetWindowAttribute(intptr_t window, uint32_t attribute, _Out_ uint32_t* value, uint32_t bytes)',
)
/** Windows keeps windows of other desktops, and of sleeping store apps, visible but cloaked. */
export function isCloaked(window: number) {
  const value = [0]
  return getWindowAttribute(window, ATTRIBUTE_CLOAKED, value, 4) === 0 && value[0] !== 0
}

/** Any number but 0 means yes here. Of a `bool`, only the last bit would count. */
function question(name: string) {
  const answer = user32.func(`int32_t ${name}(intptr_t window)`)
  return (window: number) => answer(window) !== 0
}

/** Windows has it for any program, but older ones do not. */
function findSnapped(): (window: number) => boolean {
  try {
    return question('IsWindowArranged')
  } catch {
    return () => false
  }
}

export const enumWindows = user32.func('bool EnumWindows(EachWindow* each, intptr_t own)')
export const enumMonitors = user32.func(
  'bool EnumDisplayMonitors(intptr_t context, void* area, EachMonitor* each, intptr_t own)',
)
const getMonitorInfo = user32.func('bool GetMonitorInfoW(intptr_t monitor, _Inout_ MonitorInfo* info)')
export function readMonitor(monitor: number): MonitorInfo | undefined {
  const info = { size: koffi.sizeof('MonitorInfo') } as MonitorInfo
  return getMonitorInfo(monitor, info) ? info : undefined
}
const NEAREST = 2
const monitorFromWindow = user32.func('intptr_t MonitorFromWindow(intptr_t window, uint32_t which)')
export const monitorAround = (window: number) => readMonitor(monitorFromWindow(window, NEAREST) as number)
const getMonitorDpi = koffi
  .load('shcore.dll')
  .func('int32_t GetDpiForMonitor(intptr_t monitor, int kind, _Out_ uint32_t* across, _Out_ uint32_t* down)')
const EFFECTIVE = 0
const USUAL_DPI = 96
/** How many pixels a point of a scaled screen has. */
export function scaleOf(monitor: number) {
  const across = [USUAL_DPI]
  getMonitorDpi(monitor, EFFECTIVE, across, [0])
  return across[0]! / USUAL_DPI
}
export const getForegroundWindow = user32.func('intptr_t GetForegroundWindow()')
export const setForegroundWindow = user32.func('bool SetForegroundWindow(intptr_t window)')
export const bringWindowToTop = user32.func('bool BringWindowToTop(intptr_t window)')
export const showWindow = user32.func('bool ShowWindow(intptr_t window, int how)')
export const isWindow = question('IsWindow')
export const isWindowVisible = question('IsWindowVisible')
export const isHung = question('IsHungAppWindow')
export const isMinimized = question('IsIconic')
export const isMaximized = question('IsZoomed')
/** Whether it fills a half or a quarter of the screen, where its user has moved it to an edge. */
export const isSnapped = findSnapped()
const openInputDesktop = user32.func('intptr_t OpenInputDesktop(uint32_t flags, bool inherits, uint32_t access)')
const closeDesktop = user32.func('bool CloseDesktop(intptr_t desktop)')
const READ_OBJECTS = 1
/** False while Windows shows its lock screen, or asks for administrator rights. */
export function canSeeInput(): boolean {
  const desktop = openInputDesktop(0, false, READ_OBJECTS) as number
  if (desktop) closeDesktop(desktop)
  return desktop !== 0
}
const getSystemMetric = user32.func('int GetSystemMetrics(int what)')
const SHUTTING_DOWN = 0x2000
/** While Windows ends the programs of its user, who signs out or shuts it down. */
export const isSigningOut = () => getSystemMetric(SHUTTING_DOWN) !== 0
export const getWindowStyle = user32.func('int32_t GetWindowLongW(intptr_t window, int which)')
export const getWindowText = user32.func('int GetWindowTextW(intptr_t window, _Out_ uint16_t* text, int length)')
export const getClientRect = user32.func('bool GetClientRect(intptr_t window, _Out_ Corners* corners)')
export const clientToScreen = user32.func('bool ClientToScreen(intptr_t window, _Inout_ Point* point)')
export const windowFromPoint = user32.func('intptr_t WindowFromPoint(Point point)')
export const getAncestor = user32.func('intptr_t GetAncestor(intptr_t window, uint32_t which)')
/** Answers the thread. */
export const getWindowOwner = user32.func('uint32_t GetWindowThreadProcessId(intptr_t window, _Out_ uint32_t* process)')
export const attachThreadInput = user32.func('bool AttachThreadInput(uint32_t one, uint32_t other, bool attached)')
export const currentThread = koffi.load('kernel32.dll').func('uint32_t GetCurrentThreadId()')

export const findWindow = user32.func('intptr_t FindWindowW(str16 kind, str16 title)')
export const findChild = user32.func('intptr_t FindWindowExW(intptr_t parent, intptr_t after, str16 kind, str16 title)')
export const getWindowRect = user32.func('bool GetWindowRect(intptr_t window, _Out_ Corners* corners)')
export const getWindowDpi = user32.func('uint32_t GetDpiForWindow(intptr_t window)')
export const setWindowStyle = user32.func('int32_t SetWindowLongW(intptr_t window, int which, int32_t style)')
export const setWindowPlace = user32.func(
  'bool SetWindowPos(intptr_t window, intptr_t above, int x, int y, int width, int height, uint32_t how)',
)
export const setOpacity = user32.func(
  'bool SetLayeredWindowAttributes(intptr_t window, uint32_t color, uint8_t opacity, uint32_t which)',
)
export const postMessage = user32.func(
  'bool PostMessageW(intptr_t window, uint32_t message, uintptr_t first, intptr_t second)',
)
export const getPointer = user32.func('bool GetCursorPos(_Out_ Point* point)')
export const releasePointer = user32.func('bool ReleaseCapture()')
/** Negative while it is down. */
export const getKeyState = user32.func('int16_t GetAsyncKeyState(int key)')
/** Answers 0 for a window that is not cut. */
export const getCut = user32.func('int GetWindowRgnBox(intptr_t window, _Out_ Corners* corners)')

const gdi32 = koffi.load('gdi32.dll')
const createRegion = gdi32.func('intptr_t ExtCreateRegion(void* transform, uint32_t bytes, void* data)')
const createEmptyRegion = gdi32.func('intptr_t CreateRectRgn(int left, int top, int right, int bottom)')
const deleteRegion = gdi32.func('bool DeleteObject(intptr_t region)')
const setWindowRegion = user32.func('int SetWindowRgn(intptr_t window, intptr_t region, bool redraws)')
const REGION_HEAD = [32, 1] // its own bytes, and that rectangles follow

/** Leaves only these parts of a window, counted from its upper left corner. */
export function cutWindow(window: number, parts: readonly Corners[]) {
  const corners = parts.flatMap(({ left, top, right, bottom }) => [left, top, right, bottom])
  const around = [
    Math.min(...parts.map(({ left }) => left)),
    Math.min(...parts.map(({ top }) => top)),
    Math.max(...parts.map(({ right }) => right)),
    Math.max(...parts.map(({ bottom }) => bottom)),
  ]
  const data = Int32Array.from([...REGION_HEAD, parts.length, corners.length * 4, ...around, ...corners])
  const region = (
    parts.length > 0 ? createRegion(null, data.byteLength, data) : createEmptyRegion(0, 0, 0, 0)
  ) as number
  // After a success, the region belongs to the window and must not be deleted.
  if (setWindowRegion(window, region, true) === 0) deleteRegion(region)
}
