import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { CatalogueTask } from '../api/catalogue-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { askFirst } from '../frame/questions.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

/** How a start went, in a text of the section. */
interface Outcome {
  readonly text: string
  readonly values?: Readonly<Record<string, unknown>>
  /** Nothing went wrong, but nothing was started either. */
  readonly isSkipped?: boolean
}

/** Work that the service does by itself once it is started. All texts are named within the section's. */
export interface OneShotTask {
  /** Names the button, and its question. */
  readonly label: string
  readonly question: string
  readonly failure: string
  /** Stands below the button. */
  readonly hint?: string
  readonly severity?: 'warn'
  readonly start: () => Promise<Outcome>
}

/** A task whose texts all begin alike; its label has a name of its own where `words` differ from it. */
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

/** Asks before a task of the section, starts it, and says whether the service took it. One starts at a time. */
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
