import { computed, onScopeDispose, shallowRef, watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute, useRouter } from 'vue-router'
import { useDraftGuard } from '../../../core/navigation/draft-guard.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useIntegrationConnect } from '../../../domain/integrations/integration-connect.ts'
import type { ProfileView } from '../../../domain/profiles/links/profile-links.ts'
import type { Profile } from '../../../domain/profiles/profile.ts'
import { isWidgetKey } from '../../../domain/profiles/widgets.ts'
import { useProfileViewStore } from '../profile-view.ts'
import type { EditorDrafts } from './editor-drafts.ts'
import { EDITOR_TABS, useProfileEditorStore } from './editor-session.ts'

/** What the editor needs from the profile page, which shows the changes. */
export interface EditedPage {
  readonly view: Readonly<Ref<ProfileView>>
  setView(view: ProfileView): void
  readonly isPhoneLayout: Readonly<Ref<boolean>>
  /** Whether the window is wide enough for the editor beside the profile. */
  readonly isWide: Readonly<Ref<boolean>>
}

/** The unsaved changes to a profile, and the ways to open and close its editor. */
export function useProfileEditing({ view, setView, isPhoneLayout, isWide }: EditedPage) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const [route, router] = [useRoute(), useRouter()]
  const store = useProfileViewStore()
  const editor = useProfileEditorStore()
  const isEditing = computed(() => store.editMode && store.isOwnerView && store.viewedUser !== undefined)

  const drafts = shallowRef<EditorDrafts>()
  /** The tab or box at which the editor should open. It is used once. */
  let wanted: Partial<Pick<typeof editor, 'tab' | 'focusSection'>> = {}
  function showWanted() {
    Object.assign(editor, wanted)
    wanted = {}
  }
  function endDrafts() {
    drafts.value?.end()
    drafts.value = undefined
  }
  watch(
    isEditing,
    async (isOn) => {
      endDrafts()
      if (!isOn) return
      const parts = await import('./editor-drafts.ts').catch((error: unknown) =>
        console.warn('No profile editor:', error),
      )
      if (!isEditing.value || !store.viewedUser) return
      if (!parts) {
        store.setEditMode(false)
        return toast.showError(t('pages.profile.loadError.part'))
      }
      drafts.value = parts.beginDrafts(store.viewedUser)
      showWanted()
    },
    { immediate: true },
  )
  watch(
    () => store.viewedUser,
    (user) => user && drafts.value?.follow(user),
    { flush: 'sync' }, // a running save must know at once what is stored
  )
  onScopeDispose(endDrafts)

  const ownPath = () =>
    store.viewedUser && router.resolve({ params: { displayName: store.viewedUser.displayName } }).path
  const guard = useDraftGuard({
    isDirty: () => isEditing.value && (editor.unsavedCount > 0 || drafts.value?.isUnfinished() === true),
    discard: editor.discard,
    saving: () => (editor.saveState === 'saving' ? editor.settled() : undefined),
    staysAt: ({ path }) => path === ownPath(),
  })

  /** On phones, the editor shows the shared profile. This is the form to return to afterwards. */
  let viewBefore: ProfileView | undefined
  function open() {
    if (isPhoneLayout.value && view.value !== 'shared') {
      viewBefore = view.value
      setView('shared')
    }
    store.setEditMode(true)
  }
  /** Closes the editor, after asking about unsaved changes, and then calls `go`. */
  const leave = (go?: () => unknown) =>
    guard.leave(() => {
      store.setEditMode(false)
      if (go) return go()
      if (viewBefore) setView(viewBefore)
      viewBefore = undefined
    })

  /** Puts every tab back, after asking. What is still unfinished then, such as a theme, is asked about again later. */
  const discard = () => guard.leave(guard.keep)

  /** A link can open the editor at a tab, or at a box of the profile. */
  watch(
    () => store.isOwnerView && store.viewedUser && EDITOR_TABS.find((tab) => tab === route.query['edit']),
    async (tab) => {
      if (!tab) return
      const { edit: _edit, section, ...query } = route.query
      const box = tab === 'layout' && isWidgetKey(section) ? section : undefined
      wanted = { tab, focusSection: box }
      if (drafts.value) showWanted()
      open()
      await router.replace({ query: box ? { ...query, view: 'profile' } : query })
    },
    { immediate: true },
  )

  const accounts = useIntegrationConnect({
    onUserRefreshed: (user) => store.syncViewedUser(user as Profile),
    leavePage: leave,
  })

  return {
    isEditing,
    isDocked: computed(() => isEditing.value && isWide.value && !isPhoneLayout.value),
    /** Whether the editor has loaded. */
    isReady: computed(() => drafts.value !== undefined),
    /** The profile with all unsaved changes. */
    preview: computed(() => store.viewedUser && (drafts.value?.preview(store.viewedUser) ?? store.viewedUser)),
    guard,
    accounts,
    open,
    leave,
    discard,
  }
}
export type ProfileEditing = ReturnType<typeof useProfileEditing>
