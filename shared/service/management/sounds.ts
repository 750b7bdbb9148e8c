import type { SoundCategory } from '../../style-packs/sound-categories.ts'
import type { KestovaSound } from '../style-assets.ts'

/** A sound of every player's library. */
export interface StaffSound extends KestovaSound {
  readonly id: string
  readonly category: SoundCategory
  /** Retired ones stand in no library. */
  readonly active: boolean
}

export type SoundChange = Partial<Pick<StaffSound, 'name' | 'category' | 'active'>>

export interface StaffSoundCalls {
  /** In the library's order. */
  'GET /api/management/kestova-sounds': { answer: readonly StaffSound[] }
  'POST /api/management/kestova-sounds': {
    form: { file: File; slug: string; name: string; category: SoundCategory }
    answer: StaffSound
  }
  'PATCH /api/management/kestova-sounds/:id': { body: SoundChange; answer: StaffSound }
  'POST /api/management/kestova-sounds/:id/file': { form: { file: File }; answer: StaffSound }
  /** Takes the ids of all, and answers the whole list. */
  'PATCH /api/management/kestova-sounds/order': {
    body: { ids: readonly string[] }
    answer: readonly StaffSound[]
  }
}
