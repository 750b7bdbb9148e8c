import { ref } from 'vue'
import { replaysOneTimePrompts } from '../../../core/one-time-prompts.ts'
import { forgetStored, readStored, writeStored } from '../../../core/stored-values.ts'

const KEY = 'kestova_merch_hidden_until'
const HIDDEN_MS = 30 * 24 * 3_600_000

const isStoredAsHidden = () => !replaysOneTimePrompts() && Number(readStored(KEY)) > Date.now()

/** Whether the shop's card is shown. A player who hides it doesn't see it for a month. */
export function useMerchVisibility() {
  const hidden = ref(isStoredAsHidden())
  /** The place where the player has just hidden it, and can show it again. */
  const hiddenSlot = ref<string | null>(null)

  return {
    hidden,
    hiddenSlot,
    hide(slot: string) {
      hidden.value = true
      hiddenSlot.value = slot
      writeStored(KEY, String(Date.now() + HIDDEN_MS))
    },
    undo() {
      hidden.value = false
      hiddenSlot.value = null
      forgetStored(KEY)
    },
    dropNotice() {
      hiddenSlot.value = null
    },
  }
}
