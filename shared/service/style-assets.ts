import type { SoundRef } from '../style-packs/pack.ts'
import type { SoundCategory } from '../style-packs/sound-categories.ts'

/** A picture or a sound that a player has uploaded for templates. */
export interface StyleAsset {
  readonly id: string
  readonly url: string
  readonly originalFilename: string
  /** Of pictures. */
  readonly width?: number | null
  readonly height?: number | null
  /** Of sounds. Older ones have neither. */
  readonly name?: string | null
  readonly durationMs?: number | null
  readonly communityShared?: boolean
}

/** A sound that its owner shares with everybody. */
export interface SharedSound extends Omit<StyleAsset, 'originalFilename'> {
  readonly authorId: string
  readonly authorHandle?: string | null
}

/** A sound that this player can hear in a template. */
export interface ResolvedSound {
  /** What `soundKey` makes of its reference. */
  readonly key: string
  readonly name: string
  readonly durationMs: number
  readonly url: string
  readonly source: 'own' | 'community' | 'kestova' | 'published'
}

/** A sound of the service's own, for every player. */
export interface KestovaSound {
  /** What templates call it. */
  readonly slug: string
  readonly name: string
  readonly durationMs: number
  readonly url: string
}

/** A font that its owner has uploaded, for captions and templates. */
interface UploadedFont {
  readonly id: string
  readonly familyName: string
  readonly originalFilename: string
  readonly sha256: string
  readonly sizeBytes: number
}

export interface StyleAssetCalls {
  /** The player's own: pictures, unless sounds are asked for. */
  'GET /api/style-assets': { query: { kind?: 'SOUND' }; answer: readonly StyleAsset[] }
  'POST /api/style-assets': { form: { file: File }; answer: StyleAsset }
  'POST /api/style-assets/sounds': { form: { file: File; shared: 'true' | 'false' }; answer: StyleAsset }
  'PATCH /api/style-assets/:assetId': { body: { name?: string; communityShared?: boolean }; answer: StyleAsset }
  'DELETE /api/style-assets/:assetId': object
  /** Which of these pictures the service no longer has. */
  'POST /api/style-assets/missing': {
    body: { ids: readonly string[] }
    answer: { readonly missing: readonly string[] }
  }
  /** The addresses of these pictures by their ids, without those that the service no longer has. */
  'POST /api/style-assets/resolve': {
    body: { ids: readonly string[] }
    answer: { readonly urls: Readonly<Record<string, string>> }
  }
  'POST /api/style-sounds/resolve': { body: { refs: readonly SoundRef[] }; answer: readonly ResolvedSound[] }
  'GET /api/community-sounds': {
    query: { q?: string | undefined; cursor?: string | undefined }
    answer: { readonly items: readonly SharedSound[]; readonly nextCursor?: string | null }
  }
  'GET /api/kestova-sounds': {
    answer: {
      readonly categories: readonly { readonly category: SoundCategory; readonly sounds: readonly KestovaSound[] }[]
    }
  }
  'GET /api/fonts': { answer: readonly UploadedFont[] }
  'POST /api/fonts': { form: { file: File; licensed: 'true' | 'false' } }
  'GET /api/fonts/:fontId/file': { answer: Blob }
  'DELETE /api/fonts/:fontId': object
}
