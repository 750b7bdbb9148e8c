import { computed, reactive, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useFormDraft } from '../../../core/navigation/form-draft.ts'
import { settled } from '../../../core/service/quiet.ts'
import { takeOver } from '../../../core/service/take-over.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { hasReadFailed } from './on-read-failed.ts'
import { useSectionOpened } from './section-opened.ts'
import { useStaffActions } from './staff-actions.ts'

interface SharedFormOptions<Fields extends object> {
  /** The values until the stored ones are known. */
  empty: Fields
  read(): Promise<Fields>
  /** Returns what is stored now. */
  save(fields: Fields): Promise<Fields>
  /** The messages after saving. */
  done(): string
  failed(): string
}

/**
 * A form for a record that several staff members may edit at the same time. Values that others save appear in fields
 * that weren't changed here, and nobody can overwrite a value that they haven't seen.
 */
export function useSharedForm<Fields extends object>({ empty, read, save, done, failed }: SharedFormOptions<Fields>) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const names = Object.keys(empty) as (keyof Fields)[]
  const copy = (record: Fields) => Object.fromEntries(names.map((name) => [name, record[name]])) as Fields

  const fields = reactive({ ...empty }) as { -readonly [Name in keyof Fields]: Fields[Name] }
  const stored = shallowRef(empty)
  /** Returns whether somebody else has saved something since. */
  function accept(current: Fields) {
    const next = copy(current)
    const isNew = takeOver(fields, stored.value, next)
    stored.value = next
    return isNew
  }

  const record = useRead(() => settled(read()))
  watch(
    () => record.data,
    (current) => current && accept(current),
    { flush: 'sync' },
  )
  watch(useSectionOpened(), (isOpen) => isOpen && record.refresh())

  const { running, run } = useStaffActions(record.refresh)
  async function send() {
    if (accept(await read())) return toast.showWarning(t('toast.changedMeanwhile'))
    const saved = await save(copy(fields))
    stored.value = copy(saved)
    record.put(saved)
    toast.showSuccess(done())
  }

  const isChanged = computed(() => names.some((name) => fields[name] !== stored.value[name]))
  useFormDraft({ isDirty: () => isChanged.value })

  return {
    fields,
    stored,
    isChanged,
    record,
    isReady: computed(() => record.status === 'ok'),
    hasFailed: computed(() => hasReadFailed(record)),
    isSaving: computed(() => running.value !== ''),
    save: () => run('save', send, failed()),
  }
}
