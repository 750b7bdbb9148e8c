/*
 * Starts the logic of the library page in an empty component, with a fake bridge, a fake service
 * and a router in memory. Tests put clips, screenshots and cloud libraries into `stored` before
 * opening a page, and read what players were told from `toasts`. Both are shared by the whole
 * module and outlive a page, so tests have to reset them.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { LibraryClip, ScreenshotRecord } from '../../../shared/records/library.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import { useCapturesPage, type CapturesPage } from './use-captures-page.ts'

/** For tests: a clip in the form in which the service lists it. */
export const cloudClip = (cloudClipId: string, facts: object = {}) => ({
  cloudClipId,
  clipUrl: '',
  createdAt: '2026-05-02',
  sizeBytes: 5,
  origin: 'DESKTOP_UPLOAD',
  status: 'READY',
  mediaKind: 'VIDEO',
  safetyStatus: 'APPROVED',
  pinned: false,
  ...facts,
})

/** What host and service have stored. Each player has a cloud library. */
export const stored: { clips: LibraryClip[]; screenshots: ScreenshotRecord[]; libraries: Record<string, object[]> } = {
  clips: [],
  screenshots: [],
  libraries: {},
}

export const toasts: string[] = []
// Registered once on import and not per page. A toast without a detail is kept as an empty string.
toastBus.add.on(({ detail = '' }) => void toasts.push(detail))

/**
 * The name is also the token, by which the fake service later finds the player's cloud library. A
 * Pinia instance must be active.
 */
export function signIn(user: string) {
  const session = useAuthenticationStore()
  session.token = user
  session.currentUser = { userId: user, displayName: user }
}

/** The logic of the library page without its components, with its own library. */
export async function openPage({ address = '/content?tab=clips', user = '', media = {}, settings = {} } = {}) {
  // The cloud library is looked up by the token: `Bearer mirelle` leads to
  // `stored.libraries.mirelle`. A player without an entry has an empty library.
  const service = fakeService({
    'GET /api/cloud-clips?page=0&size=100': ({ headers }) =>
      stored.libraries[new Headers(headers).get('authorization')?.replace('Bearer ', '') ?? ''] ?? [],
    'DELETE /api/cloud-clips/gone': 204,
    'GET /api/cloud-clips/me/allowance': { usedBytes: 1, limitBytes: 100 },
  })
  const stop = vi.fn<() => void>()
  const { bridge, tell } = fakeBridge({ stylePacks: { list: async () => ({ packs: [] }) } })
  Object.assign(bridge.media, {
    // Reads `stored` on each call, so a test can change the library while the page is open.
    getClips: async () => stored.clips,
    getScreenshots: async () => stored.screenshots,
    getPendingClips: async () => [],
    getConsent: async () => 'declined',
    scan: async () => ({ supported: true, sources: [], totalClips: 0 }),
    getCaptureConfig: async () => ({ folder: '', hotkeyName: 'F6' }),
    onLibraryChanged: () => stop,
    ...media,
  })
  Object.assign(bridge.settings, {
    getClipCloudChoices: async () => ({ answered: true }),
    setClipCloudChoices: async (_user: string, choices: object) => ({ ...choices, answered: true }),
    ...settings,
  })
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:all(.*)*', component: {} }] })
  // The address has to be in place before mounting, so that the page finds its query.
  await router.push(address)
  const pinia = createPinia().use(() => ({ router }))
  let page: CapturesPage | undefined
  const component = {
    setup() {
      // Signs in before the page is set up, which then sees the player from the start. Pinia is
      // already installed here.
      if (user) signIn(user)
      page = useCapturesPage()
      return () => null
    },
  }
  const shown = mount(component, { global: { plugins: [testI18n(), pinia, router] } })
  // Lets the loading that begins on mounting go on before the test gets the page.
  await flushPromises()
  if (!page) throw new Error('the page did not start')
  return { page, shown, stop, bridge, tell, router, service }
}
