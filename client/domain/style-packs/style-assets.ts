import type { SoundRef } from '../../../shared/style-packs/pack.ts'
import { api, authJsonConfig, authMultipartConfig, longTimeoutApi, path } from '../../core/service/http.ts'

/** The pictures and sounds that players have uploaded for their templates. */

export interface StyleImage {
  id: string
  url: string
  originalFilename: string
  width?: number
  height?: number
}

export interface StyleSound {
  id: string
  url: string
  name: string
  durationMs: number
  sizeBytes: number
  communityShared: boolean
  originalFilename: string
  createdAt: string
}

export type SoundSource = 'own' | 'community' | 'kestova' | 'published'

/** A sound that this player can hear in a template. */
export interface ResolvedSound {
  /** What `soundKey` makes of its reference. */
  key: string
  name: string
  durationMs: number
  url: string
  source: SoundSource
}

export interface CommunitySound extends StyleSound {
  authorId: string
  authorHandle?: string
}

/** Of the service's own sounds, in the order in which screens show them. */
export const SOUND_CATEGORIES = ['MEME', 'HYPE', 'IMPACT', 'UI', 'OTHER'] as const
export type SoundCategory = (typeof SOUND_CATEGORIES)[number]
export interface KestovaSound {
  slug: string
  name: string
  durationMs: number
  url: string
}

const BASE = '/api/style-assets'

function formOf(fields: Readonly<Record<string, string | File>>) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  return form
}

export const listStyleAssets = () => api.get<StyleImage[]>(BASE, authJsonConfig())
export const uploadStyleAsset = (file: File) =>
  longTimeoutApi.post<StyleImage>(BASE, formOf({ file }), authMultipartConfig())
/** Of a picture or a sound. */
export const deleteStyleAsset = (id: string) => api.delete(path`/api/style-assets/${id}`, authJsonConfig())

/** Which of these pictures the service no longer has. */
export async function findMissingStyleAssets(ids: readonly string[]): Promise<readonly string[]> {
  const { missing } = await api.post<{ missing?: unknown }>(`${BASE}/missing`, { ids }, authJsonConfig())
  return Array.isArray(missing) ? missing.filter((id) => typeof id === 'string') : []
}

/** The addresses of these pictures by their ids, without those that the service no longer has. */
export async function resolveStyleAssets(ids: readonly string[]): Promise<Readonly<Record<string, string>>> {
  if (ids.length === 0) return {}
  const { urls } = await api.post<{ urls?: unknown }>(`${BASE}/resolve`, { ids }, authJsonConfig())
  const known = Object.entries(urls ?? {}).filter((entry): entry is [string, string] => typeof entry[1] === 'string')
  return Object.fromEntries(known)
}

type SoundAnswer = Omit<StyleSound, 'name' | 'durationMs'> & { name?: string | null; durationMs?: number | null }

/** Older sounds have no name or length of their own. */
const soundOf = ({ name, durationMs, ...sound }: SoundAnswer): StyleSound => ({
  ...sound,
  name: name || sound.originalFilename,
  durationMs: durationMs ?? 0,
})

export const styleSoundsApi = {
  listOwnSounds: async () =>
    (await api.get<SoundAnswer[]>(BASE, { ...authJsonConfig(), query: { kind: 'SOUND' } })).map(soundOf),
  uploadSound: async (file: File, shared: boolean) => {
    const form = formOf({ file, shared: String(shared) })
    return soundOf(await longTimeoutApi.post<SoundAnswer>(`${BASE}/sounds`, form, authMultipartConfig()))
  },
  updateSound: async (id: string, changes: Partial<Pick<StyleSound, 'name' | 'communityShared'>>) =>
    soundOf(await api.patch<SoundAnswer>(path`/api/style-assets/${id}`, changes, authJsonConfig())),
  deleteSound: deleteStyleAsset,
  communitySounds: (text: string, cursor?: string) =>
    api.get<{ items: CommunitySound[]; nextCursor?: string | null }>('/api/community-sounds', {
      ...authJsonConfig(),
      query: { q: text.trim() || undefined, cursor },
    }),
  kestovaSounds: () =>
    api.get<{ categories: { category: SoundCategory; sounds: KestovaSound[] }[] }>(
      '/api/kestova-sounds',
      authJsonConfig(),
    ),
  resolveSounds: async (refs: readonly SoundRef[]) =>
    refs.length === 0 ? [] : api.post<ResolvedSound[]>('/api/style-sounds/resolve', { refs }, authJsonConfig()),
}
