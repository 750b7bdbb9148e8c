import { expect, test } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { createStore } from '../data/store.ts'
import { createClips } from './clips.ts'

test('clips are kept without their notes once those of the player take too much room', () => {
  const store = createStore({ folder: newTempFolder('clips'), now: Date.now })
  const clips = createClips({ store } as never)
  store.close() // all that follows stays in memory
  const [sample] = clips.forFigures()
  const most = 'x'.repeat(60_000_000)
  const add = (cloudClipId: string, ownerId = 'tamsin', fields = {}) =>
    clips.add({ ...sample!, cloudClipId, ownerId, manifest: most, ...fields })
  const first = add('first')
  const second = add('second')
  expect([first, second, add('third', 'brandt')].map(({ manifest }) => manifest?.length)).toEqual([6e7, undefined, 6e7])
  expect(clips.change(second, { title: 'New', manifest: most })).toMatchObject({ title: 'New', manifest: undefined })
  expect(clips.change(first, { manifest: `${most}!` }).manifest).toHaveLength(60_000_001)
  clips.remove(first)
  expect(clips.change(second, { manifest: most }).manifest).toHaveLength(60_000_000)

  const escaped = '\u0001'.repeat(20_000_000) // each takes six bytes in the records
  expect(add('escaped', 'ilse', { manifest: escaped }).manifest).toBeUndefined()
  const sent = ['one', 'two'].map((friend) => add(`to ${friend}`, friend, { sharedBy: 'tamsin' }))
  expect(sent.map(({ manifest }) => manifest?.length)).toEqual([6e7, undefined])
})
