import type { SoundChange, StaffSound } from '../../../../shared/service/management/sounds.ts'
import { ask } from '../../../core/service/ask.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import { TRANSFER_MS } from '../api/patience.ts'

export type { SoundChange, StaffSound } from '../../../../shared/service/management/sounds.ts'

type NewSound = Pick<StaffSound, 'slug' | 'name' | 'category'> & { readonly file: File }

const SOUND = { id: '', name: '' } as const

const kestovaSoundsApi = {
  /** Sorted as in the library. */
  listKestovaSounds: () =>
    readResult(ask('GET /api/management/kestova-sounds', {}, { needs: [SOUND] }), 'Failed to list sounds:'),
  createKestovaSound: ({ file, slug, name, category }: NewSound) =>
    logged(
      ask(
        'POST /api/management/kestova-sounds',
        { form: { file, slug, name, category } },
        { timeoutMs: TRANSFER_MS, needs: SOUND },
      ),
      'Failed to add a sound:',
    ),
  updateKestovaSound: (id: string, change: SoundChange) =>
    logged(
      ask('PATCH /api/management/kestova-sounds/:id', { id, body: change }, { needs: SOUND }),
      'Failed to change a sound:',
    ),
  replaceKestovaSoundFile: (id: string, file: File) =>
    logged(
      ask(
        'POST /api/management/kestova-sounds/:id/file',
        { id, form: { file } },
        { timeoutMs: TRANSFER_MS, needs: SOUND },
      ),
      'Failed to replace a sound:',
    ),
  /** Returns the whole list. */
  reorderKestovaSounds: (ids: readonly string[]) =>
    logged(
      ask('PATCH /api/management/kestova-sounds/order', { body: { ids } }, { needs: [SOUND] }),
      'Failed to order the sounds:',
    ),
}

export const useKestovaSoundsApi = () => kestovaSoundsApi
