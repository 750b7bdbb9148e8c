import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Profile } from '../../../../domain/profiles/profile.ts'
import { fakeService } from '../../../../test/fakes.ts'
import { useContentDraft } from './content-draft.ts'

const ME = '/api/users/ada'
const profile = { userId: 'ada', displayName: 'Ada', bio: 'Hi', pronouns: 'SHE_HER' }

beforeEach(() => setActivePinia(createPinia()))

test('a name that is taken keeps nothing else from being saved', async () => {
  const service = fakeService({ [`PATCH ${ME}`]: 409, [`PATCH ${ME}/tag`]: {}, [`DELETE ${ME}/banner`]: {} })
  const draft = useContentDraft()
  draft.begin(profile)
  draft.fields.displayName = ' Grace '
  Object.assign(draft.tag, { enabled: true, label: 'Clutch' })
  draft.stageRemoval('banner')
  expect(draft.changeCount()).toBe(3)
  await expect(draft.save()).rejects.toThrow('refused name or tag')
  expect([draft.errors.displayName, draft.changeCount()]).toEqual(['taken', 1])
  expect(JSON.parse(String(service.calls[0]?.body))).toEqual({ displayName: 'Grace' })
})

test('pronouns that are taken back leave the service, too', async () => {
  const service = fakeService({ [`PATCH ${ME}`]: profile })
  const draft = useContentDraft()
  draft.begin(profile)
  draft.fields.pronouns = null
  await draft.save()
  expect(JSON.parse(String(service.calls[0]?.body))).toEqual({ pronouns: null })
  expect(draft.changeCount()).toBe(0)
})

test('a tag that the service keeps still counts as changed', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ [`DELETE ${ME}/tag`]: 503 })
  const draft = useContentDraft()
  draft.begin({ ...profile, userTag: { label: 'Clutch', colorKey: 'red', iconKey: 'sword' } } as Profile)
  draft.tag.enabled = false
  await expect(draft.save()).rejects.toThrow('503')
  expect(draft.changeCount()).toBe(1)
})

test('a newer record leaves alone what was changed here, and is what the next save compares with', () => {
  const draft = useContentDraft()
  draft.begin(profile)
  draft.fields.displayName = 'Grace'
  draft.follow({ ...profile, displayName: 'Grace', bio: 'From elsewhere' })
  expect([draft.fields.bio, draft.changeCount()]).toEqual(['From elsewhere', 0])
  draft.fields.displayName = 'Ada'
  expect(draft.changeCount()).toBe(1)
})

test('a tag that the service keeps is still to be removed', async () => {
  fakeService({ [`DELETE ${ME}/tag`]: 500 })
  const draft = useContentDraft()
  draft.begin({ ...profile, userTag: { label: 'Clutch' } })
  draft.tag.enabled = false
  await expect(draft.save()).rejects.toThrow('500')
  expect(draft.changeCount()).toBe(1)
})

test.each([
  ['  ', 'label'],
  ['KV Staff', 'reserved'],
])('the tag "%s" is refused before anything is sent', async (label, error) => {
  const service = fakeService({})
  const draft = useContentDraft()
  draft.begin(profile)
  Object.assign(draft.tag, { enabled: true, label })
  await expect(draft.save()).rejects.toThrow('invalid profile content')
  expect([draft.errors, service.calls.length]).toEqual([{ tag: error }, 0])
})

test('a tag that only the service knows to look official says so', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ [`PATCH ${ME}/tag`]: 400 })
  const draft = useContentDraft()
  draft.begin(profile)
  Object.assign(draft.tag, { enabled: true, label: '0fficia1' })
  await expect(draft.save()).rejects.toThrow('refused name or tag')
  expect(draft.errors).toEqual({ tag: 'reserved' })
})
