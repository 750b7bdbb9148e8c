/*
 * Keeps one selection in a shallow ref and derives the ids and the selected objects from it.
 * Selecting a sound therefore clears `elementId`, and the other way round. Objects are looked up
 * in the current pack, so one that has been deleted gives undefined while its id stays selected.
 */
import { computed, reactive, shallowRef } from 'vue'
import type { StylePack } from '../../../shared/style-packs/pack.ts'

/** What the player has selected. Only one thing can be selected at a time. */
export type Selected = { kind: 'element' | 'sound'; id: string } | { kind: 'camera' | 'clip' | 'captions' }

export function useSelection(pack: () => StylePack) {
  const selected = shallowRef<Selected>()
  const idOf = (kind: 'element' | 'sound') =>
    selected.value?.kind === kind && 'id' in selected.value ? selected.value.id : undefined
  const elementId = computed(() => idOf('element'))
  const soundId = computed(() => idOf('sound'))

  return reactive({
    kind: computed(() => selected.value?.kind),
    elementId,
    element: computed(() => pack().elements.find(({ id }) => id === elementId.value)),
    soundId,
    sound: computed(() => pack().sounds.find(({ id }) => id === soundId.value)),
    select: (next: Selected | undefined) => (selected.value = next),
    selectElement: (id: string) => (selected.value = { kind: 'element', id }),
    selectSound: (id: string) => (selected.value = { kind: 'sound', id }),
    // In a pack without elements `first` is undefined, which clears the selection.
    selectFirst() {
      const [first] = pack().elements
      selected.value = first && { kind: 'element', id: first.id }
    },
  })
}
export type Selection = ReturnType<typeof useSelection>
