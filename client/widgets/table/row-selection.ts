import { computed, type Ref } from 'vue'

/** The texts of a table whose rows can be selected. */
export interface SelectionTexts {
  /** "Select every clip on this page" */
  readonly all: string
  /** "Select clip" */
  readonly one: string
  /** "3 clips selected" */
  readonly count: (selected: number) => string
  readonly clear: string
}

/** Keeps track of which visible rows are selected, by their ids. */
export function useRowSelection(shown: () => readonly string[], selected: Ref<string[]>) {
  const chosen = computed(() => new Set(selected.value))

  return {
    has: (id: string) => chosen.value.has(id),
    set(id: string, isSelected: boolean) {
      const others = selected.value.filter((each) => each !== id)
      selected.value = isSelected ? [...others, id] : others
    },
    /** The state of the checkbox above all rows. */
    ofAll(): boolean | 'some' {
      const count = shown().filter((id) => chosen.value.has(id)).length
      return count > 0 && (count === shown().length || 'some')
    },
    setAll(areSelected: boolean) {
      selected.value = areSelected ? [...shown()] : []
    },
  }
}
export type RowSelection = ReturnType<typeof useRowSelection> & { readonly texts: SelectionTexts }
