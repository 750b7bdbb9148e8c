import { effectScope } from 'vue'
import { useBegun } from '../../../core/session/begun.ts'
import type { Profile } from '../../../domain/profiles/profile.ts'
import { useProfileViewStore } from '../profile-view.ts'
import { useAchievementsDraft } from './achievements-draft.ts'
import { useContentDraft } from './content/content-draft.ts'
import { useThemeDraft } from './design/theme-draft.ts'
import { useProfileEditorStore } from './editor-session.ts'
import { useAccountDrafts } from './integrations/account-drafts.ts'
import { useLayoutDraft } from './layout/layout-draft.ts'
import { useLinksDraft } from './links/links-draft.ts'
import type { ProfileDraft } from './profile-draft.ts'

export type EditorDrafts = ReturnType<typeof beginDrafts>

/** All drafts of a profile, from the moment its owner starts to edit it. */
export function beginDrafts(profile: Profile) {
  const store = useProfileViewStore()
  const editor = useProfileEditorStore()
  const [content, links, layout, design] = [useContentDraft(), useLinksDraft(), useLayoutDraft(), useThemeDraft()]
  const [accounts, achievements] = [useAccountDrafts(), useAchievementsDraft()]
  const inPreview = [content, links, layout, design]

  const hasChanges = () => inPreview.some((draft) => draft.changeCount() > 0)
  /** The record to which the changes apply. */
  let base = profile
  const keeping = effectScope(true)
  const begun = keeping.run(() =>
    useBegun('profile', () =>
      // The player's own record also contains the date of birth, which shouldn't be stored without need.
      hasChanges()
        ? { base: { ...base, birthDate: undefined }, written: inPreview.map((draft) => draft.written()) }
        : undefined,
    ),
  )

  const left = begun?.take()
  for (const draft of inPreview) draft.begin(left?.base ?? profile)
  accounts.reset()
  achievements.reset()
  editor.reset()
  if (left) {
    inPreview.forEach((draft: ProfileDraft, index) => draft.resume(left.written[index] ?? draft.written()))
    follow(profile)
  }

  /**
   * Takes over a newer record: accounts may have been linked or unlinked, and changes may have been stored although the
   * answer was lost.
   */
  function follow(newer: Profile) {
    base = newer
    for (const draft of inPreview) draft.follow(newer)
    accounts.settleDisconnected(newer)
  }

  /** A record loaded during a save may contain only some of the changes, so the drafts must ignore it. */
  let isSaving = false
  /** Loads the profile again after saving, even after a failure, because a part may have been stored. */
  const andRefresh = (save: () => Promise<unknown>) => async () => {
    isSaving = true
    try {
      await save()
    } finally {
      const isRead = await store.refreshViewedUser()
      isSaving = false
      if (isRead && store.viewedUser) follow(store.viewedUser)
    }
  }
  const unregister = [
    { key: 'content', ...content, save: andRefresh(content.save) },
    { key: 'links', ...links, save: andRefresh(links.save) },
    { key: 'design', ...design, save: andRefresh(design.save) },
    { key: 'layout', ...layout, save: andRefresh(layout.save) },
    { key: 'integrations', ...accounts, save: andRefresh(accounts.save) },
    { key: 'achievements', ...achievements, save: () => achievements.save(profile.userId) },
  ].map(({ key, changeCount, save, discard }) => editor.register({ key, changeCount, save, discard }))

  return {
    preview: (shown: Profile) => inPreview.reduce((changed, draft) => draft.preview(changed), shown),
    follow: (newer: Profile) => isSaving || follow(newer),
    /** Whether something is unfinished that saving wouldn't save. */
    isUnfinished: () => design.isPlanning,
    end() {
      keeping.stop()
      for (const remove of unregister) remove()
      for (const draft of inPreview) draft.discard()
      accounts.reset()
      achievements.reset()
    },
  }
}
