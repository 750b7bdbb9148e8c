/*
 * Runs the layout store against a fake service and checks what it sends, what still counts as a
 * change afterwards, and how the preview treats an untouched profile. Each test starts with a new
 * store, which `begin` fills from the same profile.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { fakeService } from '../../../../test/fakes.ts'
import { useLayoutDraft } from './layout-draft.ts'

const LAYOUT = 'PATCH /api/users/ada/profile/widget-layout'
const THEME = 'PATCH /api/users/ada/profile/theme'
const TWITCH = '/api/users/ada/integrations/twitch/profile-data'
/**
 * Both accounts are linked, but only Xbox has data, so Twitch starts as hidden.
 */
const profile = {
  userId: 'ada',
  displayName: 'Ada',
  twitchProfile: {},
  xboxProfile: {},
  integrationData: { xbox: { xboxGamertag: 'Ada' } },
}

beforeEach(() => setActivePinia(createPinia()))

function begin() {
  const draft = useLayoutDraft()
  draft.begin(profile)
  return draft
}

test('a linked account is shown or hidden by its own settings, which are otherwise kept', async () => {
  const service = fakeService({
    [`GET ${TWITCH}`]: { showProfile: false, showFollowerCount: true },
    [`PATCH ${TWITCH}`]: {},
  })
  const draft = begin()
  const twitch = () => draft.boxes.find(({ key }) => key === 'TWITCH')
  expect(twitch()?.hidden, 'it is linked, but the service sends nothing of it').toBe(true)
  draft.updateBox('TWITCH', { hidden: false })
  expect(draft.changeCount()).toBe(1)
  await draft.save()
  // The whole settings are sent back with just `showProfile` turned, and no layout request is
  // needed for it.
  expect(JSON.parse(String(service.calls.at(-1)?.body))).toEqual({ showProfile: true, showFollowerCount: true })
  expect([service.count(LAYOUT), draft.changeCount()]).toEqual([0, 0])
})

test('what was saved before a failure is not sent again', async () => {
  const service = fakeService({ [LAYOUT]: {}, [THEME]: 500, [`${LAYOUT}?view=SHARED`]: {} })
  const draft = begin()
  draft.moveBox('POSTS', -1)
  draft.gridStyle = 'UNIFORM'
  draft.setSharedHidden('LINKS', true)
  await expect(draft.save()).rejects.toThrow('500')
  // The boxes were saved before the theme failed, which leaves the grid style and the shared
  // block.
  expect(draft.changeCount()).toBe(2)
  service.answers[THEME] = {}
  await draft.save()
  // The shared layout has the same path with a query and is counted apart, so the 1 is the box
  // request of the first save.
  expect([service.count(LAYOUT), service.count(THEME), draft.changeCount()]).toEqual([1, 2, 0])
})

test("boxes can't move beyond the first or last place, and hiding one is shown at once", () => {
  const draft = begin()
  draft.moveBox('LINKS', -1)
  expect([draft.changeCount(), draft.preview(profile) === profile]).toEqual([0, true])
  draft.updateBox('XBOX', { hidden: true })
  const shown = draft.preview(profile)
  expect([shown.integrationData, shown.profileTheme], 'it has no theme, and gets none by this').toEqual([{}, undefined])
})
