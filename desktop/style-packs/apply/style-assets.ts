/*
 * Asks the service how long sounds last, which pictures are gone and where one picture can be
 * fetched. Each method posts its question with a schema and a shared time limit, lets bodyOf take
 * the body out of the answer, and reduces that to what the caller needs. The two questions about
 * lists answer at once when there is nothing to ask. For them undefined means that no body came,
 * which is not the same as an empty result.
 */
import { z } from 'zod'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import type { PlannedOverlay } from '../../../shared/style-packs/planning.ts'
import { soundKey } from '../../../shared/style-packs/timing.ts'
import { bodyOf, type ServiceApi } from '../../service/service-api.ts'

/** What templates use of the service's: sounds and pictures. Each answer is missing while the service does not give it. */
export interface StyleAssets {
  /** Seconds by the sounds' keys. */
  resolveStyleSounds(pack: StylePack): Promise<ReadonlyMap<string, number> | undefined>
  /** Which pictures of the films are gone. */
  probeMissingAssets(overlays: readonly PlannedOverlay[]): Promise<string[] | undefined>
  /** The address of a picture. */
  resolveStyleAsset(assetId: string): Promise<string | undefined>
}

const TIMEOUT_MS = 10_000

/**
 * A bad length becomes 0 and costs only its own entry, but an entry without a string key empties
 * the whole list.
 */
const soundLengths = z.array(z.object({ key: z.string(), durationMs: z.number().catch(0) })).catch([])
const missingAssets = z.object({ missing: z.array(z.string().nullable().catch(null)) }).catch({ missing: [] })
const assetUrls = z.object({ urls: z.record(z.string(), z.string().nullable().catch(null)) }).catch({ urls: {} })

export function createStyleAssets(service: Pick<ServiceApi, 'call'>): StyleAssets {
  return {
    async resolveStyleSounds({ sounds }) {
      // Keyed by sound, so one that is used several times is asked for once.
      const refs = new Map(sounds.map(({ sound }) => [soundKey(sound), sound]))
      if (refs.size === 0) return new Map()
      const body = { refs: [...refs.values()] }
      const options = { answer: soundLengths, timeoutMs: TIMEOUT_MS }
      const answer = await service.call('POST /api/style-sounds/resolve', { body }, options)
      const found = bodyOf(answer, '[sounds] could not resolve the pack’s sounds')
      if (!found) return undefined
      // Keeps only keys that were asked for, with a positive length: 1500 ms becomes 1.5, while 0
      // leaves the key out.
      return new Map(
        found.flatMap(({ key, durationMs }) => (refs.has(key) && durationMs > 0 ? [[key, durationMs / 1000]] : [])),
      )
    },

    async probeMissingAssets(overlays) {
      const elements = overlays.flatMap((overlay) => overlay.elements)
      const ids = [...new Set(elements.flatMap((element) => ('assetId' in element ? [element.assetId] : [])))]
      if (ids.length === 0) return []
      const options = { answer: missingAssets, timeoutMs: TIMEOUT_MS }
      const answer = await service.call('POST /api/style-assets/missing', { body: { ids } }, options)
      const found = bodyOf(answer, '[overlays] could not probe the pack’s image assets')
      return found?.missing.filter((id) => id !== null)
    },

    async resolveStyleAsset(assetId) {
      const options = { answer: assetUrls, timeoutMs: TIMEOUT_MS }
      const answer = await service.call('POST /api/style-assets/resolve', { body: { ids: [assetId] } }, options)
      const found = bodyOf(answer, '[overlays] could not resolve the pack’s camera border')
      // A null address and a failed request both end as undefined here.
      return found?.urls[assetId] ?? undefined
    },
  }
}
