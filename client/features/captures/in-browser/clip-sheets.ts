import { computed, shallowRef } from 'vue'
import type { CloudClip } from '../../../domain/cloud/index.ts'

/** How much of a viewer below each of them covers. */
const OVERLAYS = { post: 'cover', share: 'sheet', trim: 'sheet', report: 'modal', delete: 'modal' } as const
type Sheet = keyof typeof OVERLAYS

/** The open sheet, and the clip that it is about. Only one is open at a time. */
export function useClipSheets() {
  const open = shallowRef<{ sheet: Sheet; clip: CloudClip }>()
  return {
    clipOf: (sheet: Sheet) => (open.value?.sheet === sheet ? open.value.clip : undefined),
    overlay: computed(() => open.value && OVERLAYS[open.value.sheet]),
    opener: (sheet: Sheet) => (clip: CloudClip) => {
      open.value = { sheet, clip }
    },
    close() {
      open.value = undefined
    },
  }
}
export type ClipSheets = ReturnType<typeof useClipSheets>
