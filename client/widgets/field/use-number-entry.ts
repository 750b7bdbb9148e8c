import { computed, nextTick, ref, type Ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { clamp } from '../../../shared/clamp.ts'
import { readNumber } from './read-number.ts'
import { useHeldPress } from './use-held-press.ts'

interface NumberEntry {
  min?: number | undefined
  max?: number | undefined
  step: number
  /** How many decimals the field shows. */
  decimals: number
  /** Turns the typed number into a valid one. If it returns undefined, the last valid number comes back. */
  take: (typed: number | undefined) => number | undefined
}

/** Results of steps keep at least this many decimals, and are rounded there, so that 0.1 + 0.2 is 0.3. */
const STEP_DECIMALS = 3

export const roundedTo = (value: number, places: number) => Number(value.toFixed(places))

/** The text of a number field, and the steps that change its number. */
export function useNumberEntry(number: Ref<number>, entry: () => NumberEntry) {
  const { locale } = useI18n()
  const shown = computed(() =>
    number.value.toLocaleString(locale.value, {
      maximumFractionDigits: entry().decimals,
      signDisplay: 'negative',
      useGrouping: false,
    }),
  )
  const text = ref('')
  watch(shown, () => (text.value = shown.value), { immediate: true })

  /** Accepts what was typed, and returns the resulting number. */
  function commit(): number {
    if (text.value === shown.value) return number.value
    const next = entry().take(readNumber(text.value, locale.value)) ?? number.value
    if (next !== number.value) number.value = next
    void nextTick(() => (text.value = shown.value))
    return next
  }

  function move(steps: number) {
    const { min = -Infinity, max = Infinity, step, decimals } = entry()
    const next = clamp(roundedTo(commit() + steps * step, Math.max(decimals, STEP_DECIMALS)), min, max)
    if (next !== number.value) number.value = next
  }

  return {
    shown,
    text,
    commit,
    move,
    less: useHeldPress(() => move(-1)),
    more: useHeldPress(() => move(1)),
  }
}
