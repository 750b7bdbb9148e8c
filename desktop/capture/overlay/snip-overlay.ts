/*
 * Shows a fresh capture full screen and carries out what the player decides: post, save or cancel.
 * `open` puts the capture into `shown` and sends it to the page once that has loaded; the handlers
 * then work on whatever `shown` holds. Each handler that waits keeps its own reference first,
 * because a newer capture may replace `shown` in the meantime, and `finish` closes the overlay
 * only if the two are still the same. Text and pictures from the page are checked before use, and
 * unusable values count as not given.
 */
import { randomUUID } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import type { Handlers } from '../../../shared/bridge/define.ts'
import { overlayAPI, type SnipCapture } from '../../../shared/bridge/small-windows.ts'
import type { AppWindow, BridgeHost, Windows } from '../../runtime/runtime.ts'
import { openWindow } from './open-window.ts'
import { playerScreen, type FindPlayer } from './player-screen.ts'

const WINDOW = 'snip'
/**
 * The size used when no screen is found; otherwise the bounds of the screen are spread over it and
 * win.
 */
const UNSEEN = { width: 1280, height: 720 }

interface SnipEdits {
  pngBase64?: string
  title?: string
}

/** The picture that was just taken, full screen, for the player to crop, name, keep or post. */
export interface SnipOverlay {
  /** `screenshotId` is its entry in the library, when it has one. */
  open(capture: SnipCapture, screenshotId: string | undefined): Promise<void>
  /** A picture waits for the player's decision. */
  isOpen(): boolean
  close(): void
  readonly handlers: Handlers<typeof overlayAPI>
}

interface PostResult {
  ok: boolean
  status: number
  message?: string
}

interface SnipPost {
  caption: string
  title?: string
  /** The same for every attempt to post one capture, so that it is posted only once. */
  requestKey: string
}

export interface SnipOverlayOptions {
  windows: Pick<Windows, 'open' | 'displays'>
  bridge: Pick<BridgeHost, 'send'>
  findPlayer: FindPlayer
  /** Undefined when the library could not store them. */
  saveEdits(screenshotId: string, edits: SnipEdits): Promise<unknown>
  /** Posts a picture's file to the feed. The signal cancels it. */
  post(path: string, details: SnipPost, signal: AbortSignal): Promise<PostResult>
  tempFolder: string
  /** Gives the keyboard back to the game. */
  restoreFocus(): Promise<unknown>
}

const optionalText = z.string().optional().catch(undefined)
const picture = z
  .string()
  .regex(/^[A-Za-z\d+/]+={0,2}$/)
  .optional()
  .catch(undefined)

function editsOf(pngBase64: unknown, title: unknown): SnipEdits {
  const [cropped, name] = [picture.parse(pngBase64), optionalText.parse(title)]
  // An empty title is kept as an edit, so a name can be cleared, while undefined means that the
  // title wasn't touched.
  return { ...(cropped && { pngBase64: cropped }), ...(name !== undefined && { title: name }) }
}
const hasEdits = ({ pngBase64, title }: SnipEdits) => pngBase64 !== undefined || title !== undefined

export function createSnipOverlay(options: SnipOverlayOptions): SnipOverlay {
  const { windows, bridge, saveEdits, tempFolder } = options
  let shown:
    | {
        capture: SnipCapture
        screenshotId: string | undefined
        requestKey: string
        cancelled: AbortController
        window?: AppWindow
      }
    | undefined

  function close() {
    const closing = shown
    // Cleared before the window closes, so that the `onGone` that follows finds another value in
    // `shown` and `finish` does nothing.
    shown = undefined
    void closing?.window?.close()
  }

  /** Closes the overlay, unless a newer one has taken its place. */
  function finish(asking: typeof shown) {
    // Compared by identity: two captures with the same content are still different ones.
    if (!asking || shown !== asking) return
    close()
    void options.restoreFocus()
  }

  async function post(pngBase64: string, details: SnipPost, signal: AbortSignal): Promise<PostResult> {
    // A random name keeps two posts under way at once from sharing a file. It is removed in the
    // `finally`, whether the post succeeded or not.
    const path = join(tempFolder, `kestova-snip-${randomUUID()}.png`)
    try {
      await writeFile(path, pngBase64, 'base64')
      return await options.post(path, details, signal)
    } catch (error) {
      console.warn('[capture] failed to post a snip', error)
      return { ok: false, status: 0 }
    } finally {
      await rm(path, { force: true })
    }
  }

  async function keepEdits(screenshotId: string, edits: SnipEdits) {
    try {
      // Folds both kinds of failure into false: an undefined answer from the library here, and a
      // thrown error below.
      return Boolean(await saveEdits(screenshotId, edits))
    } catch (error) {
      console.warn('[capture] failed to apply snip edits', error)
      return false
    }
  }

  return {
    async open(capture, screenshotId) {
      close()
      const cancelled = new AbortController()
      const next: typeof shown = { capture, screenshotId, requestKey: randomUUID(), cancelled }
      // Set before the wait for the screen, so that `isOpen` is true at once and a `close` or a
      // newer `open` in that time can be noticed.
      shown = next
      const screen = await playerScreen(windows, options.findPlayer).catch(() => undefined)
      // Without this check a capture that was closed during the wait would still open its window.
      if (shown !== next) return
      next.window = openWindow(
        windows,
        {
          name: WINDOW,
          path: '/pages/snip.html',
          bridge: 'overlayAPI',
          ...UNSEEN,
          ...screen?.bounds,
          fullScreen: true,
          frameless: true,
          alwaysOnTop: true,
          skipTaskbar: true,
          backgroundColor: '#000000',
        },
        {
          // The window may finish loading after its capture was replaced; the old picture must not
          // be sent then, because the message is addressed by window name, which both share.
          onLoaded: () => shown === next && bridge.send(overlayAPI.onCapture, capture, WINDOW),
          onGone: () => finish(next),
        },
      )
    },
    isOpen: () => shown !== undefined,
    close,
    handlers: {
      async post(caption, pngBase64, title) {
        const asking = shown
        if (!asking) return { ok: false, status: 0, message: 'no capture in progress' }
        const edits = editsOf(pngBase64, title)
        const details = {
          requestKey: asking.requestKey,
          caption: optionalText.parse(caption) ?? '',
          ...(edits.title !== undefined && { title: edits.title }),
        }
        // Sends the cropped picture if there is a valid one, else the capture as it was taken.
        const result = await post(edits.pngBase64 ?? asking.capture.pngBase64, details, asking.cancelled.signal)
        // The overlay stays open after a failure, so another try from it goes out with the same
        // `requestKey`.
        if (!result.ok) {
          console.warn(`[capture] a snip was not posted: ${result.status} ${result.message ?? ''}`)
          return result
        }
        // The picture is posted by now, so a failure to store its edits is logged and doesn't
        // change the answer.
        if (asking.screenshotId && hasEdits(edits)) await keepEdits(asking.screenshotId, edits)
        finish(asking)
        return result
      },
      async save(pngBase64, title) {
        const asking = shown
        if (!asking) return { ok: false, message: 'no capture in progress' }
        if (!asking.screenshotId) return { ok: false, message: "This screenshot isn't in your library" }
        const edits = editsOf(pngBase64, title)
        // Only a lost crop stops here. If just the title couldn't be stored, the overlay closes
        // and the answer is still ok.
        if (hasEdits(edits) && !(await keepEdits(asking.screenshotId, edits)) && edits.pngBase64)
          return { ok: false, message: "Couldn't save the crop" }
        finish(asking)
        return { ok: true }
      },
      cancel() {
        // Aborted before `finish`, which clears `shown` and with it the way to the controller. A
        // post under way holds the same signal.
        shown?.cancelled.abort()
        finish(shown)
      },
    },
  }
}
