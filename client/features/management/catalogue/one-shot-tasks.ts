import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { CatalogueTask } from '../api/catalogue-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { askFirst } from '../frame/questions.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

/** The key of a text that says what has happened. */
interface Outcome {
  readonly text: string
  readonly values?: Readonly<Record<string, unknown>>
  /** Nothing has failed, but there was nothing to do. */
  readonly isSkipped?: boolean
}

/** A task that the service carries out by itself. All keys of texts belong to the section. */
export interface OneShotTask {
  /** The key for the button, which the question uses, too. */
  readonly label: string
  readonly question: string
  readonly failure: string
  /** Shown below the button. */
  readonly hint?: string
  readonly severity?: 'warn'
  readonly start: () => Promise<Outcome>
}

/** Creates a task whose keys begin with the same word. Set `words` if that isn't the label. */
export function oneShotTask(
  label: string,
  start: CatalogueTask | (() => Promise<Outcome['values']>),
  { words = label, ...more }: Pick<OneShotTask, 'hint' | 'severity'> & { readonly words?: string } = {},
): OneShotTask {
  const { startTask } = useManagementApi()
  return {
    ...more,
    label,
    question: `${words}ConfirmMessage`,
    failure: `${words}Error`,
    async start() {
      const values = typeof start === 'string' ? void (await startTask(start)) : await start()
      return { text: `${words}Success`, ...(values && { values }) }
    },
  }
}

/** Asks before starting a task, and reports whether the service has accepted it. Only one can be started at a time. */
export function useOneShotTasks(section: string) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { running, run } = useStaffActions()
  const word = (key: string, values = {}) => t(`pages.mgmt.${section}.${key}`, values)

  async function start({ label, failure, start: begin }: OneShotTask) {
    const change = async () => {
      const { text, values, isSkipped } = await begin()
      if (isSkipped) toast.showInfo(word(text, values))
      else toast.showSuccess(word(text, values))
    }
    await run(label, change, word(failure))
  }

  return {
    word,
    running,
    ask(task: OneShotTask) {
      const { label, question, severity = 'info' } = task
      askFirst({ title: word(label), message: word(question), severity, run: () => start(task) })
    },
  }
}
export type OneShotTasks = ReturnType<typeof useOneShotTasks>
