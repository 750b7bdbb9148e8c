import type { SharedSound, StyleAsset } from '../../../shared/service/style-assets.ts'
import type { SoundRef } from '../../../shared/style-packs/pack.ts'
import { ask } from '../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../core/service/http.ts'
import { readResult } from '../../core/service/quiet.ts'

export type { ResolvedSound, StyleAsset } from '../../../shared/service/style-assets.ts'
export { SOUND_CATEGORIES, type SoundCategory } from '../../../shared/style-packs/sound-categories.ts'

/**
 * The pictures and sounds that players have uploaded for their templates. Every call fails with what the service said, and
 * whoever calls writes into the log what could not be done.
 */

export type StyleSound = ReturnType<typeof soundOf<StyleAsset>>
export type CommunitySound = ReturnType<typeof soundOf<SharedSound>>

const IMAGE = { id: '' } as const
const SOUND = { id: '', originalFilename: '' } as const
const SHARED_SOUND = { id: '' } as const

/** Older sounds have no name or length of their own. */
const soundOf = <Sound extends SharedSound | StyleAsset>(sound: Sound) => ({
  ...sound,
  name: sound.name || ('originalFilename' in sound ? sound.originalFilename : ''),
  durationMs: sound.durationMs ?? 0,
})

export const listStyleAssets = () => ask('GET /api/style-assets', {}, { needs: [IMAGE] })
export const uploadStyleAsset = (file: File) =>
  ask('POST /api/style-assets', { form: { file } }, { needs: IMAGE, timeoutMs: LONG_TIMEOUT_MS })
/** Of a picture or a sound. */
export const deleteStyleAsset = (assetId: string) => ask('DELETE /api/style-assets/:assetId', { assetId })

/** Which of these pictures the service no longer has. */
export async function findMissingStyleAssets(ids: readonly string[]): Promise<readonly string[]> {
  return (await ask('POST /api/style-assets/missing', { body: { ids } }, { needs: { missing: [] } })).missing
}

/** The addresses of these pictures by their ids, without those that the service no longer has. */
export async function resolveStyleAssets(ids: readonly string[]): Promise<Readonly<Record<string, string>>> {
  if (ids.length === 0) return {}
  return (await ask('POST /api/style-assets/resolve', { body: { ids } }, { needs: { urls: {} } })).urls
}

export const styleSoundsApi = {
  listOwnSounds: async () =>
    (await ask('GET /api/style-assets', { query: { kind: 'SOUND' } }, { needs: [SOUND] })).map(soundOf),
  uploadSound: async (file: File, shared: boolean) => {
    const form = { file, shared: shared ? 'true' : 'false' } as const
    return soundOf(await ask('POST /api/style-assets/sounds', { form }, { needs: SOUND, timeoutMs: LONG_TIMEOUT_MS }))
  },
  updateSound: async (assetId: string, changes: { readonly name?: string; readonly communityShared?: boolean }) =>
    soundOf(await ask('PATCH /api/style-assets/:assetId', { assetId, body: changes }, { needs: SOUND })),
  deleteSound: deleteStyleAsset,
  async communitySounds(text: string, cursor?: string) {
    const query = { q: text.trim() || undefined, cursor }
    const { items, nextCursor } = await ask(
      'GET /api/community-sounds',
      { query },
      { needs: { items: [SHARED_SOUND] } },
    )
    return { items: items.map(soundOf), nextCursor }
  },
  kestovaSounds: () =>
    readResult(
      ask('GET /api/kestova-sounds', {}, { needs: { categories: [{ sounds: [{ slug: '', name: '' }] }] } }),
      '[stylepacks] could not load Kestova sounds',
    ),
  resolveSounds: async (refs: readonly SoundRef[]) =>
    refs.length === 0
      ? []
      : ask('POST /api/style-sounds/resolve', { body: { refs } }, { needs: [{ key: '', name: '' }] }),
}
