/*
 * Runs `useProfileEditing` in a mounted component with real stores and an in-memory router. The
 * tests check which view is restored after editing, and when the guard asks about unsaved work.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import type { ProfileView } from '../../../domain/profiles/links/profile-links.ts'
import type { Profile } from '../../../domain/profiles/profile.ts'
import { testI18n } from '../../../test/i18n.ts'
import { useProfileViewStore } from '../profile-view.ts'
import { useThemeDraft } from './design/theme-draft.ts'
import { type ProfileEditing, useProfileEditing } from './use-profile-editing.ts'

async function openProfile() {
  setActivePinia(createPinia())
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/profile/:displayName', component: {} }],
  })
  await router.push('/profile/mirelle')
  const view = ref<ProfileView>('profile')
  const setView = (next: ProfileView) => void (view.value = next)
  // Assigned while `mount` runs `setup`, because the composable needs a component's context for
  // its router and translations.
  let editing!: ProfileEditing
  const setup = () => {
    editing = useProfileEditing({ view, setView, isPhoneLayout: ref(true), isWide: ref(false) })
    return () => null
  }
  mount({ setup }, { global: { plugins: [testI18n(), router] } })
  return { editing, view, setView }
}

test('after editing on a phone, the profile is shown in the same form as before', async () => {
  const { editing, view, setView } = await openProfile()
  // The second round starts in the shared view and must end there, so the view remembered in the
  // first round may not be restored again.
  for (const from of ['profile', 'shared'] as const) {
    setView(from)
    editing.open()
    expect(view.value).toBe('shared')
    await editing.leave()
    await flushPromises()
    expect(view.value).toBe(from)
  }
})

test('"Discard" asks first, and what it leaves unfinished is asked about again when the editor closes', async () => {
  const { editing } = await openProfile()
  const ada: Profile = { userId: 'ada', displayName: 'Ada' }
  // The same user is signed in and viewed, which makes this the owner's view. Without it, no
  // drafts would be loaded.
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: ada })
  useProfileViewStore().setViewedUser(ada)
  editing.open()
  // The drafts come from a dynamic import, so they aren't there right after `open`.
  await vi.waitFor(() => expect(editing.isReady.value).toBe(true))
  const [theme, design] = [useThemeDraft(), { cornerStyle: 'ROUND' } as const]
  theme.set(design)
  // The named plan is the unfinished part. It survives the discard below, whereas the changed
  // corner style is reset.
  theme.planTheme()
  theme.plan!.name = 'Dusk'

  await editing.discard()
  // While the guard is asking, the changed design must still be in place.
  expect([editing.guard.isAsking, theme.theme]).toEqual([true, design])
  editing.guard.drop()
  expect([editing.guard.isAsking, theme.theme]).toEqual([false, {}])
  await editing.leave()
  // No changed design is left at this point, so it is the plan alone that makes the guard ask
  // again.
  expect(editing.guard.isAsking).toBe(true)
})
