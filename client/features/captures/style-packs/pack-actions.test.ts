/*
 * Checks the deletion and renaming of templates against a fake service and a fake bridge. A
 * deletion has to pass the service before the local copy goes, and a bad name has to be stopped
 * before that. The toasts show what the player was told.
 */
import { expect, test } from 'vitest'
import type { StylePackSummary } from '../../../../shared/bridge/style-packs.ts'
import { useInstalledStylePacks } from '../../../domain/style-packs/installed-packs.ts'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { toasts } from '../test-page.ts'
import { usePackActions } from './pack-actions.ts'

const pack: StylePackSummary = {
  id: 'community-podium',
  name: 'Podium',
  builtin: false,
  elementCount: 6,
  triggerCount: 5,
  perVideoTexts: [],
  community: { packId: 'podium', versionNumber: 3, removed: false },
}

// 404 counts as success, because the template is then no longer among the saved ones either.
test.each([
  [204, true],
  [404, true],
  [500, false],
])('a saved template is only deleted here if it is also removed from the saved ones: %i', async (status, isGone) => {
  const service = fakeService({ 'DELETE /api/style-packs/podium/save': status })
  const removed: string[] = []
  fakeBridge({
    stylePacks: { list: async () => ({ packs: [] }), remove: async (id: string) => (removed.push(id), { ok: true }) },
  })
  const actions = inSetup(() => usePackActions(useInstalledStylePacks()))
  toasts.length = 0
  // Two deletions at the same moment: the second finds the first one busy, so there is one request
  // and one toast.
  await Promise.all([actions.remove(pack), actions.remove(pack)])
  expect([removed, toasts]).toEqual(isGone ? [[pack.id], ['Deleted "Podium"']] : [[], ["That didn't work. Try again."]])
  expect(service.calls.length).toBe(1)
})

test('an invalid name is refused without asking the program', async () => {
  fakeBridge({ stylePacks: {} })
  const actions = inSetup(() => usePackActions(useInstalledStylePacks()))
  toasts.length = 0
  // Two spaces count as no name, and 65 letters are one more than allowed.
  for (const name of ['  ', 'a'.repeat(65)]) await actions.rename(pack, name)
  expect(toasts).toEqual(['Give the template a name.', 'Template names can be up to 64 characters.'])
})
