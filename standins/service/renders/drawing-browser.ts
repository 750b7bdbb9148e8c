import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { type BrowserProcess, startBrowser } from '../../../desktop/runtime/browser/browser-process.ts'
import type { DevtoolsSession, Protocol } from '../../../desktop/runtime/browser/devtools.ts'
import { findBrowser } from '../../../desktop/runtime/browser/find-browser.ts'
import type { DrawnElement } from '../../../shared/style-packs/drawing/scene.ts'

export interface FontFile {
  family: string
  /** A single weight, or the range that the file contains. */
  weight: string
  /** Encoded in base64. */
  data: string
}

/** An element on one frame. Its markup stays the same on all of them. */
export type PlacedElement = Pick<DrawnElement, 'key' | 'style'>

type Part = Omit<Protocol.Page.Viewport, 'scale'>

/** A page for drawing, without a window and without access to the network. */
export interface DrawingPage {
  /** Returns the addresses of the pictures by their ids. */
  loadAssets(
    fonts: readonly FontFile[],
    pictures: readonly { id: string; data: string }[],
  ): Promise<Record<string, string>>
  /**
   * Loads the frames of a video and the markup of its elements by their keys. Returns the part of the frames in which
   * anything is drawn.
   */
  takeFrames(
    frames: readonly (readonly PlacedElement[])[],
    markups: Readonly<Record<string, string>>,
    size: { width: number; height: number; shadow: number },
  ): Promise<Part>
  /** A part of one frame as a PNG file. */
  capture(index: number, part: Part): Promise<Buffer>
}

export interface DrawingBrowser {
  /** Opens a page. Starts the browser if it isn't running. */
  page(): Promise<DrawingPage>
  stop(): Promise<void>
}

/** Used as the browser's proxy. Nothing listens on this port, so the browser has no access to the network. */
const DEAD_PORT = 1
/** A new window sometimes never answers the first request for a screenshot, so it is repeated after this time. */
const CAPTURE_MS = 1500
const CAPTURE_ATTEMPTS = 6
const CANVAS = readFileSync(join(import.meta.dirname, 'canvas.js'), 'utf8')

export function createDrawingBrowser(profileFolder: string): DrawingBrowser {
  let running: Promise<{ browser: BrowserProcess; page: DrawingPage }> | undefined

  async function start() {
    const executable = findBrowser()
    if (!executable) throw new Error('this machine has no Chromium, Chrome or Edge')
    const extraFlags = [
      '--headless=new',
      '--ozone-platform=headless',
      '--hide-scrollbars',
      '--force-color-profile=srgb',
    ]
    const browser = await startBrowser({
      executable,
      profileFolder,
      proxyPort: DEAD_PORT,
      openToTests: false,
      extraFlags,
    })
    try {
      return { browser, page: await openPage(browser) }
    } catch (error) {
      await browser.stop()
      throw error
    }
  }

  return {
    async page() {
      const known = await running?.catch(() => undefined)
      if (!known || known.browser.devtools.isClosed) running = start()
      return (await running!).page
    },
    async stop() {
      const stopping = running
      running = undefined
      await stopping?.then(({ browser }) => browser.stop()).catch(() => {}) // it may have failed to start
    },
  }
}

async function openPage({ devtools }: BrowserProcess): Promise<DrawingPage> {
  // The browser draws nothing in a window that is hidden behind another.
  const { targetId } = await devtools.send('Target.createTarget', {
    url: 'about:blank',
    newWindow: true,
    width: 1280,
    height: 720,
  })
  const { sessionId } = await devtools.send('Target.attachToTarget', { targetId, flatten: true })
  const session = devtools.session(sessionId)
  await session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } })
  await evaluate(session, CANVAS)
  const call = (name: string, ...values: readonly unknown[]) =>
    evaluate(session, `${name}(${values.map((value) => JSON.stringify(value)).join()})`)

  return {
    loadAssets: async (fonts, pictures) => (await call('loadAssets', fonts, pictures)) as Record<string, string>,
    async takeFrames(frames, markups, { width, height, shadow }) {
      await session.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
      return (await call('takeFrames', frames, markups, width, height, shadow)) as Part
    },
    async capture(index, part) {
      await call('showFrame', index)
      const clip = { ...part, scale: 1 }
      const shots: Promise<Protocol.Page.CaptureScreenshotResponse>[] = []
      for (let attempt = 1; attempt <= CAPTURE_ATTEMPTS; attempt++) {
        shots.push(session.send('Page.captureScreenshot', { format: 'png', clip, optimizeForSpeed: true }))
        const taken = await Promise.race([...shots, delay(CAPTURE_MS * attempt, undefined, { ref: false })])
        if (taken) return Buffer.from(taken.data, 'base64')
      }
      throw new Error('the browser does not show what it draws')
    },
  }
}

async function evaluate(session: DevtoolsSession, expression: string): Promise<unknown> {
  const answer = await session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
  const { exceptionDetails, result } = answer
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}
