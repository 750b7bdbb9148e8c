/*
 * Drives the links store against a fake service and checks the number and order of its requests,
 * and which edits still count as changes afterwards. Each test fills a new store from one profile
 * through `begin`. Some then save, with answers that fail or are outdated; others pass a newer
 * profile to `follow`, which must keep unsaved edits.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { Profile } from '../../../../domain/profiles/profile.ts'
import { fakeService } from '../../../../test/fakes.ts'
import { useLinksDraft } from './links-draft.ts'

const LINKS = '/api/links/ada/user-links'
const HEADERS = '/api/links/ada/link-headers'
const link = (linkId: string, more = {}) => ({ linkId, linkName: linkId, linkAddress: `${linkId}.example`, ...more })
/**
 * a has no header; b and c are below h1, and b is the featured link.
 */
const profile: Profile = {
  userId: 'ada',
  displayName: 'Ada',
  links: [link('a'), link('b', { headerId: 'h1', featured: true }), link('c', { headerId: 'h1' })],
  linkHeaders: [{ linkHeaderId: 'h1', name: 'Play', position: 0 }],
}

beforeEach(() => setActivePinia(createPinia()))

function begin() {
  const draft = useLinksDraft()
  draft.begin(profile)
  return draft
}

test('a link that is moved away and back does not count as changed', () => {
  const draft = begin()
  // b leaves h1 and then comes back in front of c. One moved link counts as one change, and
  // restoring the order gives back the very same profile object.
  draft.applyGroups([
    { headerId: null, linkIds: ['a', 'b'] },
    { headerId: 'h1', linkIds: ['c'] },
  ])
  expect(draft.changeCount()).toBe(1)
  draft.applyGroups([
    { headerId: null, linkIds: ['a'] },
    { headerId: 'h1', linkIds: ['b', 'c'] },
  ])
  expect([draft.changeCount(), draft.preview(profile) === profile]).toEqual([0, true])
})

test('a new header is created before its links, and after a failure only the rest is sent again', async () => {
  const service = fakeService({
    [`POST ${HEADERS}`]: { linkHeaderId: 'h2', name: 'Shop', position: 1 },
    [`POST ${LINKS}`]: 500,
  })
  const draft = begin()
  draft.addHeader('Shop')
  draft.addLink(draft.headers[1]?.id ?? '', 'CODE')
  // Adding a link also makes it the one being edited, which gives the test its temporary id.
  const id = draft.editingLinkId ?? ''
  draft.updateLink(id, { linkName: 'My code', code: 'TWO WORDS' })
  await expect(draft.save()).rejects.toThrow('invalid links')
  // The space makes the code invalid, and the check comes before any request, so even the valid
  // header isn't sent.
  expect([draft.errors.get(id), service.calls.length]).toEqual(['code', 0])

  draft.updateLink(id, { code: 'ADA10' })
  await expect(draft.save()).rejects.toThrow('500')
  // Only this answer is changed: the header was created in the attempt before and isn't posted
  // again.
  service.answers[`POST ${LINKS}`] = link('d', {
    type: 'CODE',
    code: 'ADA10',
    linkName: 'My code',
    linkAddress: '',
    headerId: 'h2',
  })
  await draft.save()
  expect(service.calls.map(({ name }) => name)).toEqual([`POST ${HEADERS}`, `POST ${LINKS}`, `POST ${LINKS}`])
  // The link was added below the header's temporary id, which must be replaced by h2 before
  // sending.
  expect(JSON.parse(String(service.calls[2]?.body))).toMatchObject({ headerId: 'h2', code: 'ADA10' })
  expect([draft.changeCount(), draft.editingLinkId]).toEqual([0, 'd'])
})

test('a link that was created although the answer was lost gets its later changes', async () => {
  // The POST answers with the old name, so the store has to notice the difference and send a
  // PATCH.
  const [made, now] = [link('d', { linkName: 'Old' }), link('d', { linkName: 'New', linkAddress: 'ada' })]
  const service = fakeService({ [`POST ${LINKS}`]: made, [`PATCH ${LINKS}/d`]: now })
  const draft = begin()
  draft.addLink(null, 'LINK')
  draft.updateLink(draft.links.at(-1)?.id ?? '', { linkName: 'New', linkAddress: 'ada' })
  await draft.save()
  expect([service.count(`PATCH ${LINKS}/d`), draft.links.at(-1)?.linkName, draft.changeCount()]).toEqual([1, 'New', 0])
})

test('removing a header keeps its links, and removing the featured link needs no other request', async () => {
  const service = fakeService({ [`DELETE ${HEADERS}/h1`]: {}, [`DELETE ${LINKS}/b`]: {} })
  const draft = begin()
  draft.removeHeader('h1')
  draft.removeLink('b')
  await draft.save()
  // No PATCH is sent for c, though it loses its header, nor for the featured mark.
  expect(service.calls.map(({ name }) => name)).toEqual([`DELETE ${LINKS}/b`, `DELETE ${HEADERS}/h1`])
  expect([draft.links.map(({ id }) => id), draft.changeCount()]).toEqual([['a', 'c'], 0])
})

test('an account linked meanwhile adds its link, and unsaved changes are kept', () => {
  const draft = begin()
  draft.updateLink('a', { linkName: 'Mine' })
  draft.follow({
    ...profile,
    links: [...(profile.links ?? []), link('t', { source: 'INTEGRATION', integration: 'TWITCH' })],
  })
  expect([draft.links.map(({ linkName }) => linkName), draft.changeCount()]).toEqual([['Mine', 'b', 'c', 't'], 1])
})

test('changes whose answer was lost, or that another window made, count as saved', () => {
  const draft = begin()
  draft.addHeader('Shop')
  draft.updateLink('a', { linkName: 'Mine' })
  draft.updateLink('b', { linkName: 'Back' })
  // Shop now exists on the service and isn't added twice. c is gone there and also leaves the
  // draft, while the new name of b is kept.
  draft.follow({
    ...profile,
    links: [link('a', { linkName: 'Mine' }), link('b', { headerId: 'h1', featured: true, color: '#ff0000' })], // no c
    linkHeaders: [...(profile.linkHeaders ?? []), { linkHeaderId: 'h2', name: 'Shop', position: 1 }],
  })
  expect(draft.links.map(({ linkName }) => linkName)).toEqual(['Mine', 'Back'])
  expect([draft.headers.map(({ name }) => name), draft.changeCount()]).toEqual([['Play', 'Shop'], 2])
})
