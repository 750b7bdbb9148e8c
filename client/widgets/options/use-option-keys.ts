import { computed, nextTick, ref, useId } from 'vue'
import { isInputMethodKey } from '../../core/screen/text-entry.ts'

export type OptionKeys = ReturnType<typeof useOptionKeys>

/**
 * Controls a list of options from a text field. The field keeps the focus; the arrow keys move a highlight over the
 * options, and Enter chooses. Bind `field` to the text field, and draw the list with `OptionList`.
 */
export function useOptionKeys({
  count,
  choose,
  isRound = true,
}: {
  /** The number of visible options; 0 while the list is closed. */
  count: () => number
  choose: (index: number) => void
  /** The first option follows the last. */
  isRound?: boolean
}) {
  const id = useId()
  const listId = `${id}-options`
  const optionId = (index: number) => `${id}-option-${index}`
  const highlighted = ref(-1)

  const field = computed(() => {
    const isExpanded = count() > 0
    return {
      role: 'combobox',
      autocomplete: 'off',
      'aria-autocomplete': 'list' as const,
      'aria-expanded': isExpanded,
      'aria-controls': isExpanded ? listId : undefined,
      'aria-activedescendant': isExpanded && highlighted.value >= 0 ? optionId(highlighted.value) : undefined,
    }
  })

  async function highlight(index: number, block: ScrollLogicalPosition = 'nearest') {
    highlighted.value = index
    await nextTick()
    document.getElementById(optionId(index))?.scrollIntoView({ block })
  }

  function step(by: 1 | -1) {
    const next = highlighted.value < 0 && by < 0 ? count() - 1 : highlighted.value + by
    const last = count() - 1
    void highlight(isRound ? (next + count()) % count() : Math.min(Math.max(next, 0), last))
  }

  /** Returns false if the key was neither for the list nor for an input method, such as one for Japanese. */
  function onKey(event: KeyboardEvent) {
    if (isInputMethodKey(event)) {
      event.stopPropagation()
      return true
    }
    if (count() === 0) return false
    if (event.key === 'ArrowDown') step(1)
    else if (event.key === 'ArrowUp') step(-1)
    else if (event.key === 'Enter' && highlighted.value >= 0) choose(highlighted.value)
    else return false
    event.preventDefault()
    event.stopPropagation()
    return true
  }

  return { listId, optionId, highlighted, highlight, field, onKey, choose }
}
