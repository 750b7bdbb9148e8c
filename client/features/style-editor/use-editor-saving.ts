/*
 * Runs the saving of a template and reports the outcome in toasts. The draft guard and the
 * interrupted draft share one test for unsaved changes, and the guard can also see a save in
 * progress. After its first save, a new template moves from the address for new ones to its own.
 */
import { computed, reactive, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { productEvents } from '../../core/analytics/product-events.ts'
import { useDraftGuard } from '../../core/navigation/draft-guard.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { packNameProblem } from '../../domain/style-packs/pack-name.ts'
import type { SaveResult } from './document/editor-document.ts'
import { useInterruptedDraft } from './use-interrupted-draft.ts'
import type { PackEditor } from './use-pack-editor.ts'

const TEXTS = 'pages.captures.stylePacks'

/** The key of the text that says why the template couldn't be saved. */
function problemOf(result: Extract<SaveResult, { ok: false }>): string {
  if (result.reason === 'too-large') return 'toast.tooLarge'
  if (result.reason === 'unreadable') return 'editor.status.unreadable'
  return result.reason === 'invalid' || result.reason === 'invalid-draft' ? 'editor.hasProblems' : 'toast.failed'
}

/** Saves the template, and asks before unsaved changes are lost. */
export function useEditorSaving({ document }: PackEditor) {
  const { t } = useI18n()
  const router = useRouter()
  const toast = useKestovaToast()
  /** True while a new template gets its own address. */
  const isMoving = ref(false)

  // Undefined while the name is fine; otherwise the translated text of the problem.
  const nameProblem = computed(() => {
    const problem = packNameProblem(document.draft.name)
    return problem && t(`${TEXTS}.toast.${problem}`)
  })
  /** What is missing before the template can be saved, except for a valid name. */
  const blocker = computed(() => {
    if (document.readiness === 'needs-content') return t(`${TEXTS}.editor.needsElement`)
    if (document.readiness === 'needs-trigger') return t(`${TEXTS}.editor.needsTrigger`)
    // A bad name is left out because nameProblem reports it on its own.
    return [...document.problems.keys()].some((field) => field !== 'pack/name')
      ? t(`${TEXTS}.editor.hasProblems`)
      : undefined
  })

  let running: Promise<SaveResult> | undefined
  // A new template without content has nothing worth asking about, even if its name was changed.
  const isUntouched = () => document.isNew && document.readiness === 'needs-content'
  // Changes don't count during the move to the new address, so the guard doesn't stop that
  // navigation.
  const isDirty = () => !isMoving.value && document.status === 'ready' && document.dirty && !isUntouched()
  const interrupted = useInterruptedDraft(document, isDirty)
  const guard = useDraftGuard({ isDirty, saving: () => running, forget: interrupted.giveUp })

  async function save() {
    // Only the blocker ends the attempt here. A problem with the name goes on to the document's
    // save.
    if (blocker.value) return toast.showInfo(blocker.value)
    // Must be read before saving, as it describes the template as it was until then.
    const wasNew = document.isNew
    running = document.save()
    const result = await running
    // Cleared before the result is examined, so a failed save doesn't look as if it were still
    // running.
    running = undefined
    if (!result.ok) {
      toast.showError(t(`${TEXTS}.${problemOf(result)}`))
      return
    }
    toast.showSuccess(t(`${TEXTS}.editor.saved`))
    if (!wasNew) return
    productEvents.stylePackCreated('blank')
    isMoving.value = true
    // Replacing the history entry keeps the Back button from leading to the address for a new
    // template.
    await router.replace({ name: 'style-pack-editor', params: { packId: document.packId } })
    isMoving.value = false
  }

  return reactive({
    guard,
    nameProblem,
    blocker,
    save,
  })
}
