/*
 * Tests how the drafts of one profile work together with the editor store: taking over newer
 * records, saving, and coming back after a restart. Each test starts editing through
 * `beginDrafts`, changes single drafts through their own stores, and then checks the drafts and
 * the shared number of unsaved changes.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import type { Profile } from '../../../domain/profiles/profile.ts'
import { fakeService } from '../../../test/fakes.ts'
import { useProfileViewStore } from '../profile-view.ts'
import { useThemeDraft } from './design/theme-draft.ts'
import { beginDrafts } from './editor-drafts.ts'
import { useProfileEditorStore } from './editor-session.ts'
import { useLayoutDraft } from './layout/layout-draft.ts'
import { useLinksDraft } from './links/links-draft.ts'

const link = (linkId: string) => ({ linkId, linkName: linkId, linkAddress: `${linkId}.example` })
const ada: Profile = { userId: 'ada', displayName: 'Ada', links: [link('a')], profileTheme: { cornerStyle: 'SOFT' } }

beforeEach(() => setActivePinia(createPinia()))

/**
 * Signs in the owner and shows her record before the drafts begin, as in the editor.
 */
function edit() {
  Object.assign(useAuthenticationStore(), { token: 'token', currentUser: ada })
  useProfileViewStore().setViewedUser(ada)
  return beginDrafts(ada)
}

test('changes saved in another window are shown, and changes made here are kept', () => {
  const [drafts, theme, layout] = [edit(), useThemeDraft(), useLayoutDraft()]
  theme.set({ cornerStyle: 'ROUND' })
  layout.moveBox('POSTS', -1)
  const profileTheme = { cornerStyle: 'SHARP', customFont: 'Inter', gridStyle: 'RAIL' } as const
  drafts.follow({ ...ada, profileTheme })
  // The corner style was changed here, so `ROUND` wins over `SHARP`. The font and grid were not,
  // so they come from the newer record.
  expect([theme.theme, layout.gridStyle, layout.boxes[0]?.key]).toEqual([
    { cornerStyle: 'ROUND', customFont: 'Inter' },
    'RAIL',
    'POSTS',
  ])
  // One for the theme, which counts as a single change, and one for the layout.
  expect(useProfileEditorStore().unsavedCount).toBe(2)
})

test('a record that is loaded during a save does not undo anything', async () => {
  const [drafts, links] = [edit(), useLinksDraft()]
  const made = ['b', 'c'].map(link)
  // Shared by all requests, so each new link gets the next id. A third request would get a 500.
  const next = made.values()
  // Each answer first delivers the old record. If the drafts took it over in the middle of the
  // save, the links just made could be lost.
  const { calls } = fakeService({
    'POST /api/links/ada/user-links': () => (drafts.follow(ada), next.next().value ?? 500),
    'PATCH /api/links/ada/user-links/order': {},
    'GET /api/users/authorized': { ...ada, links: [...made, link('a')] },
  })
  for (const { linkName, linkAddress } of made) {
    links.addLink(null, 'LINK')
    links.updateLink(links.links.at(-1)?.id ?? '', { linkName, linkAddress })
  }
  // Puts the two new links before `a`. They still have temporary ids here, while the order that is
  // sent must contain those from the service.
  links.applyGroups([{ headerId: null, linkIds: links.links.slice(1).map(({ id }) => id) }])
  await useProfileEditorStore().save()
  const order = calls.find(({ name }) => name.endsWith('/order'))?.body
  expect(JSON.parse(String(order))).toEqual({ groups: [{ headerId: null, linkIds: ['b', 'c', 'a'] }] })
  expect(links.changeCount()).toBe(0)
})

test('changes are restored after a restart, on top of what has been saved since', async () => {
  edit()
  useThemeDraft().set({ cornerStyle: 'ROUND' })
  useLinksDraft().updateLink('a', { linkName: 'Mine' })
  // Lets pending reactive updates run before the stores are replaced.
  await nextTick()
  setActivePinia(createPinia())
  Object.assign(useAuthenticationStore(), { currentUser: ada })
  // The new stores are empty, so the edits can only come from what was kept. The bio and the
  // second link are newer than the record they were made on.
  const drafts = beginDrafts({ ...ada, bio: 'New', links: [link('a'), link('b')] })
  expect(useThemeDraft().theme).toEqual({ cornerStyle: 'ROUND' })
  expect(useLinksDraft().links.map(({ linkName }) => linkName)).toEqual(['Mine', 'b'])
  // The theme and the link name. The new bio is taken over and doesn't count.
  expect(useProfileEditorStore().unsavedCount).toBe(2)
  drafts.end()
})
