/*
 * Answers the page's calls about templates by checking what came in, finding the clip it names and
 * handing the work to the planner, the applies, the records, the films or the compositor. Planning
 * and applying go through one shared check, which gives either a reason for refusing or a styled
 * clip that both steps can use. Applying first waits until the clip is free. Looking for
 * unfinished work compares the records with the library and also clears away folders that no
 * longer belong to a clip. An unknown clip leads to a refusal, a zero, the no-apply status or
 * false, not to an exception.
 */
import { rm } from 'node:fs/promises'
import { z } from 'zod'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { overlays, StyleProblem, StyleRequest } from '../../../shared/bridge/overlays.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { clampText } from '../../../shared/moments.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { refused } from '../../../shared/refused.ts'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { type ApplyRecords, NO_APPLY } from './apply-records.ts'
import type { OverlayFilms } from './overlay-films.ts'
import { clipLength, displayName, type PlanStyleRender, type StyledClip } from './plan-style.ts'
import type { RenderQuotes } from './render-quotes.ts'
import type { StyleApplies } from './style-applies.ts'
import type { StyleComposites } from './style-composites.ts'
import type { StyledFacecams } from './styled-facecam.ts'

export interface OverlayHandlersOptions {
  /** Of the player's own clips. */
  findClip(id: string): LibraryClip | undefined
  /**
   * Asked again after a scan rather than kept, because the list can differ by then.
   */
  getClips(): readonly LibraryClip[]
  /** Has the clips folder read again. */
  scan(): Promise<unknown>
  /** Waits until nothing else is being made of a clip, such as a version with the camera in it. */
  whenReady(clip: LibraryClip): Promise<void>
  readManifest(clipPath: string): ClipManifest | undefined
  loadPack(id: string): Promise<{ pack: StylePack; source: string } | undefined>
  plan: PlanStyleRender
  facecams: Pick<StyledFacecams, 'plan'>
  records: Pick<ApplyRecords, 'among' | 'staged' | 'status'>
  films: OverlayFilms
  applies: Pick<StyleApplies, 'discard' | 'start'>
  composites: StyleComposites
  quotes: RenderQuotes
  /** False where the player sees the window anyway. */
  announce(notice: { clipId: string; title: string; body: string }): boolean
}

/**
 * Counted after values that aren't text have been dropped, so those don't use up places.
 */
const MOST_TEXTS = 32
const TITLE_MAX = 120
const BODY_MAX = 300

/**
 * Without a job id and a file name the parse fails as a whole. A bad start or index falls back to
 * 0 instead, so an index of 1000 is taken as 0 and the overlay is still collected.
 */
const finishedOverlay = z.object({
  jobId: z.string().min(1),
  clipBasename: z.string().min(1),
  startSec: z.number().min(0).catch(0),
  overlayIndex: z.int().min(0).max(999).catch(0),
})
/**
 * A bad list of clips becomes an empty one, but an empty packId fails the whole quote. Leaving
 * packId out is allowed and means that no template has been chosen yet.
 */
const assistantQuote = z.object({
  quoteId: z.string(),
  clipIds: z.array(z.string()).catch([]),
  packId: z.string().min(1).exactOptional(),
  handle: z.string().exactOptional(),
})
/**
 * Turns whatever isn't a string into an empty one, so that a malformed request can't throw while
 * it is being read.
 */
const text = z.string().catch('')

/**
 * Something that isn't a record gives no texts. Of 40 entries with 5 numbers among them, 35 texts
 * remain, and the first 32 of those are kept.
 */
const textsOf = (value: unknown): StyledClip['perVideoText'] =>
  Object.fromEntries(
    Object.entries(isRecord(value) ? value : {})
      .filter((entry): entry is [string, string] => typeof entry[1] === 'string')
      .slice(0, MOST_TEXTS),
  )

/** Answers the page for templates that are laid over clips. */
export function overlayHandlers(options: OverlayHandlersOptions): Handlers<typeof overlays> {
  const { findClip, readManifest, loadPack, facecams, records, films, applies, composites, quotes } = options

  // The first obstacle decides the reason: the clip is looked up before the template, and the
  // template before the length. A missing request runs through the same path and needs no case of
  // its own.
  async function check(
    request: StyleRequest | undefined,
  ): Promise<{ ok: true; styled: StyledClip & { source: string } } | { ok: false; reason: StyleProblem }> {
    const clip = findClip(text.parse(request?.clipId))
    if (!clip) return refused('no-clip')
    const loaded = await loadPack(text.parse(request?.packId))
    if (!loaded) return refused('no-pack')
    const durationSec = clipLength(clip, readManifest(clip.filePath))
    // Written as a negation so that NaN is turned down along with 0.
    if (!(durationSec > 0)) return refused('no-overlays')
    // A name made of spaces counts as no name, so texts that show it aren't laid out around a
    // blank.
    const handle = text.parse(request?.handle).trim() || undefined
    return { ok: true, styled: { clip, ...loaded, durationSec, handle, perVideoText: textsOf(request?.perVideoText) } }
  }

  return {
    async planStylePack(request) {
      const checked = await check(request)
      if (!checked.ok) return checked
      const { styled } = checked
      const { clip, pack, durationSec } = styled
      // This is a preview: the films and the camera are planned, but no apply is started and no
      // record is written.
      const plan = await options.plan(styled)
      const camera = facecams.plan(clip.filePath, pack.facecam, durationSec)
      // The page gets a reduced view of the plan. Sounds carry a readable name, or their id where
      // the template has none for them, and missing images are given as a count beside a flag that
      // says whether they could be checked at all.
      return {
        ok: true,
        durationSec,
        overlays: plan.overlays,
        format: pack.format,
        ...(pack.clip.box && { clipBox: pack.clip.box }),
        sounds: plan.sounds.map(({ soundId, startSec, playedSec, triggerIndex, category }) => ({
          soundId,
          name: pack.sounds.find(({ id }) => id === soundId)?.name ?? soundId,
          startSec,
          playedSec,
          triggerIndex,
          ...(category && { category }),
        })),
        soundsReachable: plan.soundsReachable,
        skipped: plan.skipped,
        captions: pack.captions.enabled === true,
        facecam: camera.facecam !== undefined,
        facecamMissing: camera.isMissing === true,
        missingImages: plan.missingAssetIds.length,
        missingImagesReachable: plan.missingAssetsReachable,
      }
    },
    async applyStylePack(request) {
      const clip = findClip(text.parse(request?.clipId))
      // The wait comes before the check, which looks the clip up afresh. A clip that is deleted or
      // changed during the wait is therefore judged by its state afterwards.
      if (clip) await options.whenReady(clip)
      const checked = await check(request)
      return checked.ok ? applies.start(checked.styled) : checked
    },
    async collect(overlay) {
      // A failed parse leaves data undefined, which is then answered like an overlay of some other
      // apply.
      const { data } = finishedOverlay.safeParse(overlay)
      return data ? films.collect(data) : refused('not-this-apply')
    },
    async staged(clipId) {
      const clip = findClip(clipId)
      return clip ? (await records.staged(clip.filePath)).length : 0
    },
    async applyStatus(clipId) {
      const clip = findClip(clipId)
      return clip ? records.status(clip.filePath) : NO_APPLY
    },
    async settleApply(clipId) {
      // Unlike applyStatus, which just reads the record, this goes through the films, so it can
      // move the apply forward.
      const clip = findClip(clipId)
      return clip ? films.settle(clip) : NO_APPLY
    },
    async composite(clipId) {
      const clip = findClip(clipId)
      return clip ? composites.composite(clip) : refused('no-clip')
    },
    async discard(clipId) {
      const clip = findClip(clipId)
      if (clip) await applies.discard(clip)
      // Tells whether the clip was found, not whether there was an apply to discard.
      return clip !== undefined
    },
    async unfinished() {
      // The records are split into clips of the library and folders that match none of them. The
      // second group can't be trusted until a scan has run, hence the second look below.
      let { clips, others } = await records.among(options.getClips())
      if (others.length > 0) {
        await options.scan() // the page may ask before the first one has ended
        ;({ clips, others } = await records.among(options.getClips()))
        // Their clips are gone, unless the drive with all of them is.
        if (options.getClips().length > 0)
          for (const folder of others) await rm(folder, { recursive: true, force: true })
      }
      // Runs after the clearing, with the clips from the latest look, so a clip that the scan has
      // just found is reported too.
      return Promise.all(
        clips.map(async (clip) => ({
          clipId: clip.id,
          clipName: displayName(clip),
          status: await records.status(clip.filePath),
        })),
      )
    },
    announce: (notice) =>
      isRecord(notice) &&
      options.announce({
        clipId: text.parse(notice?.clipId),
        title: clampText(text.parse(notice?.title), TITLE_MAX) || 'Kestova',
        body: clampText(text.parse(notice?.body), BODY_MAX),
      }),
    // False stands both for a quote that can't be read and for a plan that didn't get through to
    // the service.
    async assistantQuote(quote) {
      const { data } = assistantQuote.safeParse(quote)
      return data ? quotes.plan(data) : false
    },
    // The id is made a string here; whether it has the form of a quote id is checked in adopt.
    assistantAdopt: (quoteId) => quotes.adopt(text.parse(quoteId)),
    assistantCatchUp: quotes.catchUp,
  }
}
