import { useI18n } from 'vue-i18n'
import { type PackProblemMap, problemText } from '../document/pack-checks.ts'

/** Says what is wrong with a field, or nothing. `shownBy`: a share that the field shows in percent has 100. */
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
