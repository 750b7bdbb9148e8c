/*
 * Asks the service about the sounds and pictures that templates name, and turns its replies into
 * plain values. The three methods collect keys or ids, hand them to `ask`, and check each value of
 * the reply before passing it on. `undefined` means that nothing is known, because the player is
 * signed out or the call failed; an empty answer means that the service had nothing usable to
 * tell. Callers have to keep the two apart.
 */
import { z } from 'zod'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import type { PlannedOverlay } from '../../../shared/style-packs/planning.ts'
import { soundKey } from '../../../shared/style-packs/timing.ts'
import type { ServiceApi } from '../../service/service-api.ts'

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
 * A reply of another shape reads as an empty list, so `parse` does not throw. `durationMs` is left
 * unchecked here because one bad number would otherwise empty the whole list; it is checked entry
 * by entry later.
 */
const soundLengths = z.array(z.looseObject({ key: z.string(), durationMs: z.unknown() })).catch([])
const missingAssets = z.object({ missing: z.array(z.unknown()) }).catch({ missing: [] })
const assetUrls = z.object({ urls: z.record(z.string(), z.unknown()) }).catch({ urls: {} })

export function createStyleAssets(service: Pick<ServiceApi, 'isSignedIn' | 'call'>): StyleAssets {
  async function ask<T>(path: string, json: object, answer: z.ZodType<T>, trouble: string): Promise<T | undefined> {
    if (!service.isSignedIn()) return undefined
    const { ok, status, ...rest } = await service.call('POST', path, { json, timeoutMs: TIMEOUT_MS })
    if (ok && 'body' in rest) return answer.parse(rest.body)
    // Other failed statuses also end in `undefined`, but without a line in the log.
    if (status === 0) console.warn(trouble, rest)
    return undefined
  }

  return {
    async resolveStyleSounds({ sounds }) {
      const refs = new Map(sounds.map(({ sound }) => [soundKey(sound), sound]))
      if (refs.size === 0) return new Map()
      const trouble = '[sounds] could not resolve the pack’s sounds'
      const found = await ask('/api/style-sounds/resolve', { refs: [...refs.values()] }, soundLengths, trouble)
      if (!found) return undefined
      // Keys that were not asked for and lengths that are not above zero are left out; 1500 ms
      // becomes 1.5.
      return new Map(
        found.flatMap(({ key, durationMs }) =>
          refs.has(key) && typeof durationMs === 'number' && durationMs > 0 ? [[key, durationMs / 1000]] : [],
        ),
      )
    },

    async probeMissingAssets(overlays) {
      const elements = overlays.flatMap((overlay) => overlay.elements)
      // The set asks once for a picture that several elements share.
      const ids = [...new Set(elements.flatMap((element) => ('assetId' in element ? [element.assetId] : [])))]
      if (ids.length === 0) return []
      const trouble = '[overlays] could not probe the pack’s image assets'
      const answer = await ask('/api/style-assets/missing', { ids }, missingAssets, trouble)
      return answer?.missing.filter((id) => typeof id === 'string')
    },

    async resolveStyleAsset(assetId) {
      const trouble = '[overlays] could not resolve the pack’s camera border'
      const answer = await ask('/api/style-assets/resolve', { ids: [assetId] }, assetUrls, trouble)
      const url = answer?.urls[assetId]
      return typeof url === 'string' ? url : undefined
    },
  }
}
