import { api, authJsonConfig, authMultipartConfig, path } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'
import type { SoundCategory } from '../../../domain/style-packs/style-assets.ts'
import { TRANSFER_MS } from '../api/patience.ts'

/** A sound of every player's library. */
export interface StaffSound {
  readonly id: string
  readonly slug: string
  readonly name: string
  readonly category: SoundCategory
  /** Retired ones stand in no library. */
  readonly active: boolean
  readonly url: string
  readonly durationMs: number
}

export type NewSound = Pick<StaffSound, 'slug' | 'name' | 'category'> & { readonly file: File }
export type SoundChange = Partial<Pick<StaffSound, 'name' | 'category' | 'active'>>

const BASE = '/api/management/kestova-sounds'

function sendForm(route: string, fields: Readonly<Record<string, string | File>>) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  return api.post<StaffSound>(route, form, { ...authMultipartConfig(), timeoutMs: TRANSFER_MS })
}

const kestovaSoundsApi = {
  /** In the library's order. */
  listKestovaSounds: () => logged(api.get<StaffSound[]>(BASE, authJsonConfig()), 'Failed to list sounds:'),
  createKestovaSound: ({ file, slug, name, category }: NewSound) =>
    logged(sendForm(BASE, { file, slug, name, category }), 'Failed to add a sound:'),
  updateKestovaSound: (id: string, change: SoundChange) =>
    logged(
      api.patch<StaffSound>(path`/api/management/kestova-sounds/${id}`, change, authJsonConfig()),
      'Failed to change a sound:',
    ),
  replaceKestovaSoundFile: (id: string, file: File) =>
    logged(sendForm(path`/api/management/kestova-sounds/${id}/file`, { file }), 'Failed to replace a sound:'),
  /** Answers the whole list. */
  reorderKestovaSounds: (ids: readonly string[]) =>
    logged(api.patch<StaffSound[]>(`${BASE}/order`, { ids }, authJsonConfig()), 'Failed to order the sounds:'),
}

export const useKestovaSoundsApi = () => kestovaSoundsApi
