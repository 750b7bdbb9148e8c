import { createHash, randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { builtInFonts } from '../../../desktop/media/captions/built-in-fonts.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { userFontFamily } from '../../../shared/style-packs/drawing/fonts.ts'
import { textOf, userFontIdOf } from '../../../shared/style-packs/pack.ts'
import { SCENE_MAX_SEC, type SceneElement } from '../../../shared/style-packs/planning.ts'
import type { RenderJobAnswer, RenderJobRequest } from '../../../shared/style-packs/render-request.ts'
import type { Store } from '../data/store.ts'
import type { Fonts } from '../fonts/fonts.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import { createFairTurns } from '../media/fair-turns.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { Player } from '../people/records.ts'
import type { StyleAssets } from '../style-assets/style-assets.ts'
import { createDrawingBrowser, type DrawingBrowser, type FontFile } from './drawing-browser.ts'
import { makeOverlayFilm } from './overlay-film.ts'
import type { RenderJob } from './records.ts'

interface RendersOptions {
  /** The folder for the browsers' profiles, their fonts and their unfinished work. */
  folder: string
  store: Store
  files: Files
  tool: MediaTool
  fonts: Fonts
  styleAssets: StyleAssets
  notifications: Notifications
  now: () => number
}

const DAY_MS = 24 * 3_600_000
const FILM_DAYS = 7
/** Of one player. They are stored with all their texts. */
const MOST_QUEUED = 500
const MOST_QUEUED_LETTERS = 2_000_000
const BROWSER_IDLE_MS = 30_000
/** Each drawing has its own browser. */
const DRAWN_AT_ONCE = 3
const ALL_WEIGHTS = '100 900'
/** The font that is used if another one lacks a letter. */
const USUAL_FONT = 'Uncut Sans'

/** A browser and a folder, with which one video at a time is made. */
interface Desk {
  readonly browser: DrawingBrowser
  readonly folder: string
  idle?: NodeJS.Timeout
}
const createDesk = (folder: string): Desk => ({ browser: createDrawingBrowser(`${folder}-browser`), folder })

export type Renders = ReturnType<typeof createRenders>

/** Makes the transparent videos that templates add to clips. Those of one player are made one after another. */
export function createRenders({ folder, store, files, tool, fonts, styleAssets, notifications, now }: RendersOptions) {
  const jobs = store.table<RenderJob>('render-jobs', ({ jobId }) => jobId)
  const turns = createFairTurns(DRAWN_AT_ONCE)
  const desks = Array.from({ length: DRAWN_AT_ONCE }, (_, index) => createDesk(join(folder, `drawing-${index}`)))
  const stopBrowsers = () => Promise.all(desks.map(({ browser }) => browser.stop()))
  /** Used from the end, because the browser that was used last may still be running. */
  const free = [...desks]
  const drawings = createSharedTasks<void>()
  const underWay = new Set<Promise<void>>()
  let stopped = false

  /** Removes pictures that the player may not use, and replaces such fonts by the usual one. */
  const permitted = ({ userId }: Player, elements: readonly SceneElement[]) =>
    elements.flatMap((element): SceneElement[] => {
      if (element.type === 'image') return styleAssets.findImage(userId, element.assetId) ? [element] : []
      const text = textOf(element)
      const fontId = text && userFontIdOf(text.font)
      if (!fontId || fonts.findOwn(userId, fontId)) return [element]
      return [{ ...element, text: { ...text, font: USUAL_FONT } } as SceneElement]
    })

  const isMade = async (film: string) => Boolean(await files.sizeOf(film))

  async function enqueue(player: Player, { clipBasename, overlays }: RenderJobRequest): Promise<RenderJob[]> {
    if (overlays.some(({ frame }) => frame.durationInFrames > (SCENE_MAX_SEC + 1) * frame.fps))
      throw new Refusal(400, 'TOO_LONG', `An overlay takes ${SCENE_MAX_SEC} seconds at most`)
    await forgetOld()
    const requested: RenderJob[] = []
    for (const { overlayIndex, startSec, frame, elements } of overlays) {
      const overlay = { elements: permitted(player, elements), frame }
      const film = `overlays/${createHash('sha256').update(JSON.stringify(overlay)).digest('hex')}.webm`
      const isThere = await isMade(film)
      requested.push({
        jobId: randomUUID(),
        ownerId: player.userId,
        clipBasename,
        overlayIndex,
        startSec,
        status: isThere ? 'SUCCEEDED' : 'QUEUED',
        overlay: isThere ? undefined : overlay,
        film,
        createdAt: new Date(now()).toISOString(),
      })
    }
    refuseTooMany(player, requested)
    for (const job of requested) jobs.put(job)
    finishQueued(requested)
    return requested
  }

  /** Call this without a pause before they are stored, as others may arrive in it. */
  function refuseTooMany({ userId }: Player, requested: readonly RenderJob[]) {
    const own = jobs.filter(({ ownerId }) => ownerId === userId)
    const waiting = [...own, ...requested].filter(({ status }) => status === 'QUEUED')
    if (waiting.length > MOST_QUEUED || JSON.stringify(waiting).length > MOST_QUEUED_LETTERS)
      throw new Refusal(429, 'TOO_MANY_REQUESTS', 'Too many overlays are waiting, try again later')
  }

  /** Lets the renders of one player run one after another. */
  function inTurn(ownerId: string, work: () => Promise<void>): Promise<void> {
    const turn = turns.take(ownerId, work)
    const ended = turn.catch(() => {}).finally(() => underWay.delete(ended))
    underWay.add(ended)
    return turn
  }

  function finishQueued(all: readonly RenderJob[]) {
    for (const job of all) if (job.status === 'QUEUED') void inTurn(job.ownerId, () => finish(job))
  }

  async function finish({ jobId, film, ownerId, overlay }: RenderJob) {
    // An earlier job may have made the same video.
    if (stopped || jobs.get(jobId)?.status !== 'QUEUED') return
    let status: RenderJob['status'] = 'SUCCEEDED'
    try {
      if (!(await isMade(film))) await drawOnce(ownerId, film, overlay)
    } catch (error) {
      if (stopped) return // the next start continues with it
      status = 'FAILED'
      console.warn('[service] an overlay could not be drawn:', messageOf(error))
    }
    for (const job of jobs.filter((each) => each.film === film && each.status === 'QUEUED')) {
      jobs.change(job.jobId, { status, overlay: undefined })
      const { clipBasename, startSec, overlayIndex } = job
      if (status === 'SUCCEEDED')
        notifications.signal(job.ownerId, 'RENDER_READY', { jobId: job.jobId, clipBasename, startSec, overlayIndex })
    }
  }

  /** Draws a film, or waits for the same film if it is already being drawn. */
  const drawOnce = (ownerId: string, film: string, overlay: RenderJob['overlay']) =>
    drawings.share(film, () => drawAtDesk(ownerId, film, overlay))

  async function drawAtDesk(ownerId: string, film: string, overlay: RenderJob['overlay']) {
    if (stopped) throw new Error('the service is ending')
    const desk = free.pop()
    if (!desk) throw new Error('all browsers are drawing')
    clearTimeout(desk.idle)
    try {
      await draw(desk, ownerId, film, overlay)
    } catch (error) {
      await desk.browser.stop() // so that the next video gets a fresh page
      throw error
    } finally {
      desk.idle = setTimeout(() => void desk.browser.stop(), BROWSER_IDLE_MS).unref()
      free.push(desk)
    }
  }

  async function draw(desk: Desk, ownerId: string, film: string, overlay: RenderJob['overlay']) {
    if (!overlay || overlay.elements.length === 0) throw new Error('none of its pictures is there')
    const { elements, frame } = overlay
    const page = await desk.browser.page()
    const assets = await page.loadAssets(await fontsOf(ownerId, elements), await picturesOf(ownerId, elements))
    const durationSec = frame.durationInFrames / frame.fps
    const scene = { ...frame, assets, overlays: [{ startSec: 0, durationSec, elements }] }
    await files.make(film, (file) => makeOverlayFilm(scene, { page, tool, folder: desk.folder, file }))
  }

  async function fontsOf(ownerId: string, elements: readonly SceneElement[]): Promise<FontFile[]> {
    const used = new Set(elements.flatMap((element) => textOf(element)?.font ?? []))
    const own = [...used].flatMap((font) => {
      const id = userFontIdOf(font)
      const found = id === undefined ? undefined : fonts.findOwn(ownerId, id)
      return found ? [{ family: userFontFamily(found.id), weight: ALL_WEIGHTS, file: files.pathOf(found.file) }] : []
    })
    const builtIn = (await builtInFonts(join(folder, 'drawing-fonts')))
      .filter(({ family }) => family === USUAL_FONT || [...used].includes(family as typeof USUAL_FONT))
      .map(({ weight, ...font }) => ({ ...font, weight: String(weight) }))
    return Promise.all(
      [...builtIn, ...own].map(async ({ file, ...font }) => ({ ...font, data: await readFile(file, 'base64') })),
    )
  }

  const picturesOf = (ownerId: string, elements: readonly SceneElement[]) =>
    Promise.all(
      [...new Set(elements.flatMap((element) => (element.type === 'image' ? element.assetId : [])))].map(async (id) => {
        const image = styleAssets.findImage(ownerId, id)
        if (!image) throw new Error('one of its pictures has gone')
        return { id, data: await readFile(files.pathOf(image.file), 'base64') }
      }),
    )

  /** Videos are kept for a while, in case the same template is used on the same clip again. */
  async function forgetOld() {
    const oldest = new Date(now() - FILM_DAYS * DAY_MS).toISOString()
    const old = jobs.filter(({ createdAt, status }) => createdAt < oldest && status === 'SUCCEEDED')
    for (const { jobId } of old) jobs.change(jobId, { status: 'FAILED' })
    for (const { film } of old)
      if (!jobs.find((job) => job.film === film && job.status === 'SUCCEEDED')) await files.remove(film)
  }

  finishQueued(jobs.all())

  return {
    async start(player: Player, request: RenderJobRequest): Promise<RenderJobAnswer> {
      const started = await enqueue(player, request)
      const done = started.filter(({ status }) => status === 'SUCCEEDED')
      return {
        jobIds: started.map(({ jobId }) => jobId),
        enqueued: started.length - done.length,
        alreadyRendered: done.map(({ jobId }) => jobId),
        sounds: (request.sounds ?? []).flatMap(({ ref, playedSec }, index) => {
          const sound = styleAssets.resolveSound(player, ref)
          return sound ? [{ index, url: sound.url, playedSec: Math.min(playedSec, sound.durationMs / 1000) }] : []
        }),
      }
    },
    /** The state of a job. The address of its video works for at least a day. */
    stateOf(player: Player, jobId: string) {
      const job = jobs.get(jobId)
      if (job?.ownerId !== player.userId) throw notFound('job')
      const { status, film } = job
      const result = { url: files.address(film), expiresAt: new Date(now() + DAY_MS).toISOString() }
      return { jobId, status, result: status === 'SUCCEEDED' ? JSON.stringify(result) : undefined }
    },
    /** Makes a video for the service itself, with the fonts and pictures that its owner may use. */
    drawFilm: (ownerId: string, film: string, overlay: RenderJob['overlay']) =>
      inTurn(ownerId, () => drawOnce(ownerId, film, overlay)),
    isStopped: () => stopped,
    /** All jobs, for statistics. */
    forFigures: () => jobs.all(),
    async stop() {
      stopped = true
      await stopBrowsers()
      await Promise.all(underWay)
      for (const { idle } of desks) clearTimeout(idle)
      await stopBrowsers() // a video that was just being started may have started a browser again
    },
  }
}
