import { useI18n } from 'vue-i18n'
import type { EditProblem } from '../../../../shared/records/library.ts'

/** Beside the host's own, one for what it could not store about a clip: it gives no reason then. */
export type EditFailure = EditProblem | 'not stored'

/** Those that players can understand, with their texts in `pages.captures.editProblems`. */
const PROBLEMS: Readonly<Partial<Record<EditFailure, string>>> = {
  'clip not found': 'no-clip',
  'file unavailable': 'no-clip',
  'trim already in progress': 'being-edited',
  'ffmpeg unavailable': 'ffmpeg-missing',
  'disk full': 'disk-full',
  'trim failed': 'render-failed',
  'remix failed': 'render-failed',
  'render failed': 'render-failed',
  'could not replace original': 'replace-failed',
  'could not restore the original': 'replace-failed',
  'edit not finished': 'unfinished',
  'not stored': 'not-stored',
}

export const NOT_STORED = { ok: false, message: 'not stored' } as const

/** Returns a function that says which edit has failed and, where the host has told, why. */
export function useEditFailure() {
  const { t } = useI18n()
  return (failure: string, { message }: { message?: EditFailure } = {}) => {
    const problem = message && PROBLEMS[message]
    if (!problem) return t(failure)
    return t('pages.captures.editFailed', { what: t(failure), why: t(`pages.captures.editProblems.${problem}`) })
  }
}
