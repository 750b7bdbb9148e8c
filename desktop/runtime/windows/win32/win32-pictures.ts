import { release } from 'node:os'
import type { Area, DesktopWindow, Monitor, PictureOptions, PictureWay } from '../desktop.ts'
import * as user32 from './user32.ts'

const ROOT = 2
/** The Windows 10 that players have draws a yellow frame round a window that is recorded by itself. */
const FIRST_BUILD_WITHOUT_FRAME = 20_348

/** How the media tool sees the desktop. A tool that knows the last alone fails at once with the others. */
export function createPictureWays(listMonitors: () => readonly Monitor[]): readonly PictureWay[] {
  /**
   * Where a window is on the screen, unless something covers it there. The ways that use this record the screen,
   * because a game's own window appears empty to them.
   */
  async function pictureOnScreen(window: DesktopWindow) {
    const shown = onScreen(window, listMonitors())
    return shown && !isCovered(window.id, shown) ? shown : undefined
  }

  const gfxcapture: PictureWay = {
    name: 'gfxcapture',
    asksWindow: true,
    pictureOf: async ({ id, width, height }) =>
      width > 0 && height > 0 ? { windowId: id, left: 0, top: 0, width, height } : undefined,
    inputOf({ windowId, ...size }, options) {
      if (windowId === undefined) return undefined
      const { width, height } = fit(size, options.maxHeight)
      return fromGraphicsCard('gfxcapture', {
        hwnd: windowId,
        max_framerate: options.frameRate,
        capture_cursor: options.hidesPointer ? 0 : 1,
        capture_border: 0,
        display_border: 0,
        width,
        height,
        resize_mode: 'scale_aspect',
      })
    },
  }
  const ddagrab: PictureWay = {
    name: 'ddagrab',
    asksWindow: false,
    pictureOf: pictureOnScreen,
    inputOf({ left, top, width, height }, { frameRate, hidesPointer }) {
      // Windows counts the outputs of its graphics cards in an order of its own; only the primary one is always first.
      const [primary] = listMonitors()
      if (!primary || !holds(primary, { left, top, width, height })) return undefined
      return fromGraphicsCard('ddagrab', {
        output_idx: 0,
        offset_x: left - primary.left,
        offset_y: top - primary.top,
        video_size: `${width}x${height}`,
        framerate: frameRate,
        draw_mouse: hidesPointer ? 0 : 1,
      })
    },
  }
  const gdigrab: PictureWay = {
    name: 'gdigrab',
    asksWindow: false,
    pictureOf: pictureOnScreen,
    inputOf({ left, top, width, height }, { frameRate, hidesPointer }) {
      const options = ['-framerate', String(frameRate), '-draw_mouse', hidesPointer ? '0' : '1', '-f', 'gdigrab']
      const place = ['-offset_x', String(left), '-offset_y', String(top), '-video_size', `${width}x${height}`]
      return [...options, ...place, '-i', 'desktop']
    },
  }
  const ofFullScreen: PictureWay = {
    ...ddagrab,
    pictureOf: async (window) => (window.fullscreen ? pictureOnScreen(window) : undefined),
  }
  const hasFrame = Number(release().split('.')[2]) < FIRST_BUILD_WITHOUT_FRAME
  return [...(hasFrame ? [ofFullScreen] : []), gfxcapture, ddagrab, gdigrab]
}

/** These sources start their times at zero. This changes them to wall-clock times. */
function fromGraphicsCard(source: string, options: Readonly<Record<string, string | number>>) {
  const listed = Object.entries(options).map(([name, value]) => `${name}=${value}`)
  return ['-f', 'lavfi', '-i', `${source}=${listed.join(':')},hwdownload,format=bgra,setpts=time(0)/TB`]
}

/** Encoders take even lengths alone. */
const even = (length: number) => Math.max(2, Math.floor(length / 2) * 2)

function fit({ width, height }: Pick<Area, 'width' | 'height'>, maxHeight: PictureOptions['maxHeight']) {
  const fitted = Math.min(even(height), maxHeight || Infinity)
  return { width: even((width * fitted) / height), height: fitted }
}

const holds = (outer: Area, { left, top, width, height }: Area) =>
  left >= outer.left &&
  top >= outer.top &&
  left + width <= outer.left + outer.width &&
  top + height <= outer.top + outer.height

/** Another window lies over the middle of what this one shows: a recording would have that in its place. */
function isCovered(id: number, { left, top, width, height }: Area) {
  const middle = { x: left + Math.floor(width / 2), y: top + Math.floor(height / 2) }
  return user32.getAncestor(user32.windowFromPoint(middle), ROOT) !== id
}

/** The part of a window that the monitors show: the tool refuses to look beyond them. */
function onScreen(window: Area, monitors: readonly Monitor[]): Area | undefined {
  const left = Math.max(window.left, Math.min(...monitors.map((monitor) => monitor.left)))
  const top = Math.max(window.top, Math.min(...monitors.map((monitor) => monitor.top)))
  const right = Math.min(
    window.left + window.width,
    Math.max(...monitors.map((monitor) => monitor.left + monitor.width)),
  )
  const bottom = Math.min(
    window.top + window.height,
    Math.max(...monitors.map((monitor) => monitor.top + monitor.height)),
  )
  return right > left && bottom > top ? { left, top, width: right - left, height: bottom - top } : undefined
}
