/*
 * Turns a share result into one toast: a warning if nobody got the clip, else a success.
 */
import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { ShareResult } from './clip-share-api.ts'

/** Says whom a clip reached. */
export function useShareNotice() {
  const { t } = useI18n()
  const toast = useKestovaToast()

  return ({ delivered, ineligible, alreadyHeld }: ShareResult) => {
    const sent = delivered.length
    // With two delivered, one ineligible and one who held it already, sent is 2 and skipped is 2,
    // which picks 'someDelivered'.
    const skipped = ineligible.length + alreadyHeld.length
    if (sent === 0) toast.showWarning(t('pages.content.share.noneDelivered'))
    else toast.showSuccess(t(`pages.content.share.${skipped > 0 ? 'someDelivered' : 'delivered'}`, { sent, skipped }))
  }
}
