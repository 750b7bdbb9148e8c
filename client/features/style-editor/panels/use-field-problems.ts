import { useI18n } from 'vue-i18n'
import { type PackProblemMap, problemText } from '../document/pack-checks.ts'

/**
 * The text for what is wrong with a field; undefined if nothing is. `shownBy` is 100 for a share that is shown in
 * percent.
 */
export function useFieldProblems(problems: () => PackProblemMap) {
  const { t } = useI18n()
  return (field: string, shownBy = 1): string | undefined => {
    const problem = problems().get(field)
    if (!problem) return undefined
    const { minimum, maximum } = problem
    return problemText(t, {
      ...problem,
      ...(minimum !== undefined && { minimum: minimum * shownBy }),
      ...(maximum !== undefined && { maximum: maximum * shownBy }),
    })
  }
}
