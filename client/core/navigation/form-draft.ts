import { computed, onScopeDispose, shallowReactive, type Ref } from 'vue'
import { type DraftGuard, useDraftGuard } from './draft-guard.ts'

const guards = shallowReactive(new Set<DraftGuard>())
/** The form that has something to ask; the frame of the client shows the question. */
export const askingForm = computed(() => [...guards].find(({ isAsking }) => isAsking))

/** A `useDraftGuard` for forms that need no words of their own, nor a `DraftQuestion` in their template. */
export function useFormDraft(options: Parameters<typeof useDraftGuard>[0]): DraftGuard {
  const guard = useDraftGuard({ ...options, isPlain: true })
  guards.add(guard)
  onScopeDispose(() => guards.delete(guard))
  return guard
}

/** The same for a form in a dialog. Use the answer as the dialog's `visible`, so that closing it asks, too. */
export function useDialogDraft(visible: Ref<boolean>, isDirty: () => boolean) {
  const guard = useFormDraft({ isDirty: () => visible.value && isDirty() })
  const close = () => guard.leave(() => (visible.value = false))
  return computed({ get: () => visible.value, set: (isWanted) => isWanted || void close() })
}
