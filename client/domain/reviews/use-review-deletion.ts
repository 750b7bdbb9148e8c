/*
 * Joins the deletion dialog to the ratings API and tells the player in a toast how it ended.
 */
import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { useDeletion } from '../../widgets/use-deletion.ts'
import type { Rating } from './rating.ts'
import { useRatingApi } from './ratings-api.ts'

/** The question before the player's review is deleted. */
export function useReviewDeletion() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { deleteRating } = useRatingApi()
  const deletion = useDeletion(({ ratingId }: Rating) => deleteRating(ratingId))

  async function confirm() {
    const isGone = await deletion.confirm()
    // Closes after a failure as well, so the toast alone tells the two outcomes apart.
    deletion.close()
    if (isGone) toast.showSuccess(t('toast.rating.deleted'))
    else toast.showError(t('toast.rating.deleteFailed'))
  }

  // `confirm` must follow the spread, or the dialog's own `confirm` would replace it and no toast
  // would appear.
  return { ...deletion, confirm }
}
