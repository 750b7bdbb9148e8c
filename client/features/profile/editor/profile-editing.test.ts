import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { ProfileView } from '../../../domain/profiles/links/profile-links.ts'
import { testI18n } from '../../../test/i18n.ts'
import { type ProfileEditing, useProfileEditing } from './use-profile-editing.ts'

test('after editing on a phone, the profile is shown in the same form as before', async () => {
  setActivePinia(createPinia())
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/profile/:displayName', component: {} }],
  })
  await router.push('/profile/mirelle')
  const view = ref<ProfileView>('profile')
  const setView = (next: ProfileView) => void (view.value = next)
  let editing!: ProfileEditing
  const setup = () => {
    editing = useProfileEditing({ view, setView, isPhoneLayout: ref(true), isWide: ref(false) })
    return () => null
  }
  mount({ setup }, { global: { plugins: [testI18n(), router] } })

  for (const from of ['profile', 'shared'] as const) {
    setView(from)
    editing.open()
    expect(view.value).toBe('shared')
    await editing.leave()
    await flushPromises()
    expect(view.value).toBe(from)
  }
})
