/*
 * Lets the service plan and begin renders for clips that it knows merely by id or file name. For a
 * plan, each clip id is matched to a clip here, and either a finished render request or the reason
 * why there is none goes back. Once the service has begun the work, adopting fetches it, matches
 * clips by file name and hands them to the applies. Catching up does the same for the quotes that
 * the service lists as unadopted.
 */
import { basename } from 'node:path'
import { z } from 'zod'
import type { AdoptedClip, AssistantQuote } from '../../../shared/bridge/overlays.ts'
import type { StylePackSummary } from '../../../shared/bridge/style-packs.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { PACK_FORMATS, type StylePack } from '../../../shared/style-packs/pack.ts'
import { bodyOf, type ServiceApi } from '../../service/service-api.ts'
import { clipLength, displayName, type PlanStyleRender } from './plan-style.ts'
import { renderJobRequest, webAddress } from './render-jobs.ts'
import type { StyleApplies } from './style-applies.ts'

/** Renders that an assistant orders from the service in the player's name. Only this computer knows the clips. */
export interface RenderQuotes {
  /** Tells the service what a template would ask of it for these clips. */
  plan(quote: AssistantQuote): Promise<boolean>
  /** Takes over the renders that the service has begun. */
  adopt(quoteId: string): Promise<AdoptedClip[]>
  /** The same for all that began while this program did not run. */
  catchUp(): Promise<AdoptedClip[]>
}

export interface RenderQuotesOptions {
  service: Pick<ServiceApi, 'isSignedIn' | 'call'>
  packs: {
    list(): Promise<StylePackSummary[]>
    load(id: string): Promise<{ pack: StylePack; source: string } | undefined>
  }
  clips: {
    /** Of any program. */
    withCloudId(cloudClipId: string): LibraryClip | undefined
    isOwn(clip: LibraryClip): boolean
    /** Own clips whose file has this name. */
    named(basename: string): readonly LibraryClip[]
    readManifest(clipPath: string): ClipManifest | undefined
  }
  planStyle: PlanStyleRender
  applies: Pick<StyleApplies, 'adopt'>
}

/**
 * Further clips of a quote are left out of the plan without an entry of their own.
 */
const MOST_CLIPS = 4

const uuid = z.uuid()
const seconds = z.number().min(0)
const ids = z.array(z.string()).catch([])
/**
 * An unknown format falls back to "source" and unreadable sounds to none. A bad start or length of
 * an overlay has no fallback and makes the whole answer unusable, as the films couldn't be placed.
 */
const startedQuote = z.object({
  packId: z.string(),
  format: z.enum(PACK_FORMATS).catch('source'),
  clips: z.array(
    z.object({
      clipBasename: z.string(),
      overlays: z.array(z.object({ startSec: seconds, durationSec: seconds })),
      jobIds: ids,
      alreadyRendered: ids,
      sounds: z
        .array(z.object({ url: webAddress, startSec: seconds, playedSec: z.number().positive(), gain: seconds }))
        .catch([]),
    }),
  ),
})

export function createRenderQuotes(options: RenderQuotesOptions): RenderQuotes {
  const { service, packs, clips, planStyle, applies } = options

  // Gives an entry for the clip in each case, so that the service learns a reason instead of
  // finding a gap. The order runs from the clip's presence to its ownership and then to the plan,
  // which is the slow part.
  async function planClip(clipId: string, loaded: { pack: StylePack; source: string } | undefined, handle?: string) {
    const clip = clips.withCloudId(clipId)
    const unavailable = (reason: string, skipped = 0) => ({ clipId, unavailable: reason, skipped })
    if (!clip) return unavailable('not-on-this-computer')
    if (!clips.isOwn(clip)) return unavailable('not-a-kestova-clip')
    // Without a template there is nothing to plan yet; the entry just says that the clip could be
    // used.
    if (!loaded) return { clipId, skipped: 0 }
    const durationSec = clipLength(clip, clips.readManifest(clip.filePath))
    if (!(durationSec > 0)) return unavailable('no-duration')
    const { pack, source } = loaded
    // The player writes no texts of their own on this path, so the template's elements get none.
    const plan = await planStyle({ clip, pack, durationSec, handle: handle?.trim() || undefined, perVideoText: {} })
    const skipped = plan.skipped.length
    // Sounds alone are enough for a request; refused is a plan that has neither overlays nor
    // sounds.
    if (plan.overlays.length + plan.sounds.length === 0) return unavailable('no-overlays', skipped)
    return { clipId, request: renderJobRequest(basename(clip.filePath), pack, source, plan), skipped }
  }

  async function adopt(quoteId: string): Promise<AdoptedClip[]> {
    // The id becomes part of a path and of records, so anything that isn't a UUID stops here
    // without a call.
    if (!uuid.safeParse(quoteId).success) return []
    const answer = await service.call('GET /api/render-quotes/:quoteId', { quoteId }, { answer: startedQuote })
    const quote = bodyOf(answer, `[overlays] could not reach /api/render-quotes/${quoteId}`)
    if (!quote) return []
    const { packId, format } = quote
    const adopted: AdoptedClip[] = []
    for (const { clipBasename, ...work } of quote.clips) {
      // If several own clips share the file name, the first one is taken.
      const clip = clips.named(clipBasename)[0]
      if (!clip) continue
      // The quote's id serves as the apply's id. That is how the applies recognise a quote they
      // have already taken over and leave its record alone.
      const status = await applies.adopt(clip, { ...work, applyId: quoteId, packId, format })
      adopted.push({ clipId: clip.id, clipName: displayName(clip), status })
    }
    // Sent after the clips have been taken over, and not at all when none was found here, so the
    // service isn't told that work was adopted which nobody holds.
    if (adopted.length > 0) await service.call('POST /api/render-quotes/:quoteId/adopted', { quoteId, body: {} })
    return adopted
  }

  return {
    async plan({ quoteId, clipIds, packId, handle }) {
      // Being signed out is tested before templates are loaded and films measured, which would be
      // wasted work.
      if (!service.isSignedIn() || !uuid.safeParse(quoteId).success) return false
      const loaded = packId === undefined ? undefined : await packs.load(packId)
      const planned = await Promise.all(clipIds.slice(0, MOST_CLIPS).map((id) => planClip(id, loaded, handle)))
      // The list of templates goes along even when none was chosen or the chosen one couldn't be
      // loaded; pack is null in both cases.
      const answer = await service.call('POST /api/render-quotes/:quoteId/plan', {
        quoteId,
        body: {
          pack: loaded ? { id: loaded.pack.id, name: loaded.pack.name, format: loaded.pack.format } : null,
          packs: (await packs.list()).map(({ id, name }) => ({ id, name })),
          clips: planned,
        },
      })
      // A status above 0 is a real refusal, while 0 means that the service wasn't reached. Both
      // give false.
      if (!answer.ok && answer.status > 0)
        console.warn(`[overlays] the backend refused an assistant render plan: ${answer.status}`)
      else if (!answer.ok) console.warn('[overlays] could not send an assistant render plan', answer.message)
      return answer.ok
    },
    adopt,
    async catchUp() {
      const answer = await service.call('GET /api/render-quotes/unadopted', {}, { answer: ids })
      const quoteIds = bodyOf(answer, '[overlays] could not reach /api/render-quotes/unadopted')
      const adopted: AdoptedClip[] = []
      // One quote after another, so that two quotes for the same clip don't take it over at the
      // same moment and the later one in the list wins.
      for (const quoteId of quoteIds ?? []) adopted.push(...(await adopt(quoteId)))
      return adopted
    },
  }
}
