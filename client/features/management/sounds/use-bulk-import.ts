import { computed, reactive, readonly, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useFormDraft } from '../../../core/navigation/form-draft.ts'
import { HttpError, httpStatusOf } from '../../../core/service/http.ts'
import { isAnswerLost } from '../../../core/service/quiet.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { SoundCategory } from '../../../domain/style-packs/style-assets.ts'
import { type StaffSound, useKestovaSoundsApi } from './kestova-sounds-api.ts'
import { deriveSoundSlug, isSoundSlug, soundNameOf, uniqueSoundSlug } from './sound-names.ts'

export interface BulkRow {
  readonly key: number
  readonly file: File
  name: string
  slug: string
  category: SoundCategory
  status: 'pending' | 'uploading' | 'done' | 'failed'
  error?: string | undefined
}

/** Adds several files as sounds, one after another. Failed ones can be corrected and repeated. */
export function useBulkImport({
  taken,
  onCreated,
  reload,
}: {
  taken: () => ReadonlySet<string>
  onCreated: (sound: StaffSound) => void
  /** Loads the library again, because a sound may have been added although the answer was lost. */
  reload: () => unknown
}) {
  const { t } = useI18n()
  const word = (key: string) => t(`pages.mgmt.kestovaSounds.${key}`)
  const toast = useKestovaToast()
  const { createKestovaSound } = useKestovaSoundsApi()

  const rows = ref<BulkRow[]>([])
  const category = ref<SoundCategory>('MEME')
  const isImporting = ref(false)
  let lastKey = 0
  useFormDraft({ isDirty: () => rows.value.some(({ status }) => status !== 'done') })

  watch(category, (next) => {
    for (const row of rows.value) if (row.status !== 'done') row.category = next
  })

  function add(files: Iterable<File>) {
    const slugs = new Set([...taken(), ...rows.value.map(({ slug }) => slug)])
    for (const file of files) {
      const name = soundNameOf(file)
      const slug = uniqueSoundSlug(deriveSoundSlug(name) || 'sound', slugs)
      slugs.add(slug)
      rows.value.push({ key: ++lastKey, file, name, slug, category: category.value, status: 'pending' })
    }
  }

  function slugProblem({ key, slug, status }: BulkRow): string | undefined {
    if (status === 'done') return undefined
    if (!isSoundSlug(slug)) return word('bulk.slugInvalid')
    const isTwice = rows.value.some((row) => row.key !== key && row.status !== 'done' && row.slug === slug)
    return isTwice || taken().has(slug) ? word('slugTaken') : undefined
  }

  const importable = computed(() => rows.value.filter(({ status }) => status === 'pending' || status === 'failed'))
  const canImport = computed(
    () =>
      !isImporting.value &&
      importable.value.length > 0 &&
      importable.value.every((row) => row.name.trim() && !slugProblem(row)),
  )

  function failureOf(error: unknown) {
    if (httpStatusOf(error) === 409) return word('slugTaken')
    if (isAnswerLost(error)) return t('pages.mgmt.answerLost')
    const data = error instanceof HttpError ? error.data : undefined
    const said = typeof data === 'string' ? data : (data as { message?: unknown } | undefined)?.message
    // Ignores web pages, which a proxy may send instead of the service's answer.
    return typeof said === 'string' && said.trim() && !said.includes('<') ? said : word('uploadError')
  }

  async function importOne(row: BulkRow) {
    row.status = 'uploading'
    row.error = undefined
    try {
      const { file, slug, name, category: own } = row
      const sound = await createKestovaSound({ file, slug, name: name.trim(), category: own })
      row.status = 'done'
      onCreated(sound)
    } catch (error) {
      row.status = 'failed'
      row.error = failureOf(error)
      if (isAnswerLost(error)) await reload()
    }
  }

  async function importAll() {
    if (!canImport.value) return
    isImporting.value = true
    const batch = importable.value
    for (const row of batch) await importOne(row)
    isImporting.value = false
    const done = batch.filter(({ status }) => status === 'done').length
    const failed = batch.length - done
    if (failed > 0) toast.showError(t('pages.mgmt.kestovaSounds.bulk.partlyImported', { done, failed }))
    else toast.showSuccess(t('pages.mgmt.kestovaSounds.bulk.imported', done))
  }

  return reactive({
    rows,
    category,
    isImporting: readonly(isImporting),
    importable,
    canImport,
    add,
    slugProblem,
    importAll,
    remove: (key: number) => (rows.value = rows.value.filter((row) => row.key !== key)),
    clear: () => (rows.value = []),
  })
}
