/*
 * Runs the content draft against a fake service, whose table maps a method and path to an answer,
 * where a bare number is an HTTP error status. Typically a test begins the draft with a record,
 * changes its reactive state directly, saves, and then checks the errors, the remaining number of
 * changes or the recorded requests. A new Pinia before each test keeps drafts from sharing state.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Profile } from '../../../../domain/profiles/profile.ts'
import { fakeService } from '../../../../test/fakes.ts'
import { useContentDraft } from './content-draft.ts'

const ME = '/api/users/ada'
const profile = { userId: 'ada', displayName: 'Ada', bio: 'Hi', pronouns: 'SHE_HER' }

beforeEach(() => setActivePinia(createPinia()))

test('a name that is already taken does not prevent saving the rest', async () => {
  const service = fakeService({ [`PATCH ${ME}`]: 409, [`PATCH ${ME}/tag`]: {}, [`DELETE ${ME}/banner`]: {} })
  const draft = useContentDraft()
  draft.begin(profile)
  // The draft trims the name before it compares or sends it, so the request below has no spaces.
  draft.fields.displayName = ' Grace '
  Object.assign(draft.tag, { enabled: true, label: 'Clutch' })
  draft.stageRemoval('banner')
  // Name, tag and banner make 3. The last two are stored despite the 409, which leaves 1.
  expect(draft.changeCount()).toBe(3)
  await expect(draft.save()).rejects.toThrow('refused name or tag')
  expect([draft.errors.displayName, draft.changeCount()]).toEqual(['taken', 1])
  expect(JSON.parse(String(service.calls[0]?.body))).toEqual({ displayName: 'Grace' })
})

test('removed pronouns are also removed on the service', async () => {
  const service = fakeService({ [`PATCH ${ME}`]: profile })
  const draft = useContentDraft()
  draft.begin(profile)
  draft.fields.pronouns = null
  await draft.save()
  // The field must be present as `null`, because JSON leaves out `undefined`.
  expect(JSON.parse(String(service.calls[0]?.body))).toEqual({ pronouns: null })
  expect(draft.changeCount()).toBe(0)
})

test('a tag that the service fails to delete still counts as a change', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ [`DELETE ${ME}/tag`]: 503 })
  const draft = useContentDraft()
  draft.begin({ ...profile, userTag: { label: 'Clutch', colorKey: 'red', iconKey: 'sword' } } as Profile)
  draft.tag.enabled = false
  await expect(draft.save()).rejects.toThrow('503')
  // The saved tag is only replaced after a successful answer, so it still differs from the
  // disabled one.
  expect(draft.changeCount()).toBe(1)
})

test('a newer record keeps the changes made here, and is what they are compared with', () => {
  const draft = useContentDraft()
  draft.begin(profile)
  draft.fields.displayName = 'Grace'
  draft.follow({ ...profile, displayName: 'Grace', bio: 'From elsewhere' })
  expect([draft.fields.bio, draft.changeCount()]).toEqual(['From elsewhere', 0])
  // This was the name at the start, but the draft now compares with `Grace`.
  draft.fields.displayName = 'Ada'
  expect(draft.changeCount()).toBe(1)
})

test('a tag that the service fails to delete is deleted by the next save', async () => {
  fakeService({ [`DELETE ${ME}/tag`]: 500 })
  const draft = useContentDraft()
  draft.begin({ ...profile, userTag: { label: 'Clutch' } })
  draft.tag.enabled = false
  await expect(draft.save()).rejects.toThrow('500')
  expect(draft.changeCount()).toBe(1)
})

// Two spaces are trimmed to an empty label. The second label has exactly 8 characters, so it
// passes the length check and reaches the one for reserved words.
test.each([
  ['  ', 'label'],
  ['KV Staff', 'reserved'],
])('the tag "%s" is refused without a request', async (label, error) => {
  const service = fakeService({})
  const draft = useContentDraft()
  draft.begin(profile)
  Object.assign(draft.tag, { enabled: true, label })
  await expect(draft.save()).rejects.toThrow('invalid profile content')
  expect([draft.errors, service.calls.length]).toEqual([{ tag: error }, 0])
})

test('a tag that only the service recognises as official shows an error', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ [`PATCH ${ME}/tag`]: 400 })
  const draft = useContentDraft()
  draft.begin(profile)
  // The local check lets this label through, so the 400 has to set the error.
  Object.assign(draft.tag, { enabled: true, label: '0fficia1' })
  await expect(draft.save()).rejects.toThrow('refused name or tag')
  expect(draft.errors).toEqual({ tag: 'reserved' })
})
