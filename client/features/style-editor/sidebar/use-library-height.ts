/*
 * Keeps the height that the player has dragged, in memory and in storage, and fits it to the
 * sidebar's current size.
 */
import { computed, ref, type Ref } from 'vue'
import { clamp } from '../../../../shared/clamp.ts'
import { forgetStored, readStored, writeStored } from '../../../core/stored-values.ts'

const STORED_AS = 'kestova.styleEditor.libraryHeight'
export const LIBRARY_MIN_PX = 96
const LAYERS_MIN_PX = 120

function readHeight() {
  // Text that isn't a number becomes NaN, which fails the comparison just as zero and negative
  // numbers do.
  const height = Math.round(Number(readStored(STORED_AS)))
  return height > 0 ? height : undefined
}

/** The height of the sidebar's upper half; undefined while it is as high as its content. */
export function useLibraryHeight(sidebarHeight: Readonly<Ref<number>>) {
  const wanted = ref(readHeight())
  const most = computed(() => Math.max(LIBRARY_MIN_PX, sidebarHeight.value - LAYERS_MIN_PX))
  const within = (height: number) => Math.round(clamp(height, LIBRARY_MIN_PX, most.value))

  // The wanted height is limited on reading, not overwritten, so it returns when a shrunken
  // sidebar grows again.
  return {
    most,
    height: computed(() => wanted.value && within(wanted.value)),
    resize(next: number) {
      wanted.value = within(next)
      writeStored(STORED_AS, String(wanted.value))
    },
    reset() {
      wanted.value = undefined
      forgetStored(STORED_AS)
    },
  }
}
