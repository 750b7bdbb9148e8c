import { readonly, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { httpStatusOf } from '../../../core/service/http.ts'
import { isAnswerLost } from '../../../core/service/quiet.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { keepFocus } from '../../../widgets/overlay/focus-moves.ts'

/** Somebody else has changed or removed it since the section was loaded. */
export const isOutdated = (error: unknown) => [404, 409].includes(httpStatusOf(error) ?? 0)

/**
 * Makes the changes of a section, one at a time. If an answer was lost, or somebody else was faster, the section is
 * loaded again before anything can be repeated.
 */
export function useStaffActions(reload: () => unknown = () => {}) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const running = ref('')

  /** Returns whether the change has certainly been made. */
  async function run(
    name: string,
    change: () => Promise<unknown>,
    failure: string | ((error: unknown) => string),
  ): Promise<boolean> {
    if (running.value) return false
    running.value = name
    return keepFocus(async () => {
      try {
        await change()
        return true
      } catch (error) {
        const isLost = isAnswerLost(error)
        if (isLost || isOutdated(error)) await reload()
        if (isLost) toast.showWarning(t('pages.mgmt.answerLost'))
        else toast.showError(typeof failure === 'string' ? failure : failure(error))
        return false
      } finally {
        running.value = ''
      }
    })
  }

  return {
    /** The name that `run` was given for the current change; empty if there is none. */
    running: readonly(running),
    run,
    /** Does the same for a decision that only one can make, and tells if somebody else was faster. */
    decide: (name: string, change: () => Promise<unknown>, failure: string) =>
      run(name, change, (error) => (httpStatusOf(error) === 409 ? t('pages.mgmt.decidedMeanwhile') : failure)),
  }
}
export type StaffActions = ReturnType<typeof useStaffActions>
