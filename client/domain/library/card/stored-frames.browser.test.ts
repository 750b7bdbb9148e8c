/*
 * Checks which frames survive a restart, by writing through one copy of the module and reading
 * through a fresh one.
 */
import { expect, test, vi } from 'vitest'

/** The page after a start of the program, which knows nothing but what was stored. */
async function start() {
  // The module remembers its opened storage and the names in it; without the reset, the second
  // start would answer from memory.
  vi.resetModules()
  return import('./stored-frames.ts')
}
const LOCAL = 'kestova-media://media/'
const frame = new Blob(['a frame'], { type: 'image/jpeg' })

test('frames of local clips are there after a restart, but none of a deleted clip or one in the cloud', async () => {
  const { storeFrame } = await start()
  const names = [`${LOCAL}a?v=1-2`, `${LOCAL}b`, 'https://files.example/c.mp4']
  for (const name of names) await storeFrame(name, frame)
  const next = await start()
  const found = async () => Promise.all(names.map(async (name) => (await next.findStoredFrame(name))?.size))
  expect(await found()).toEqual([7, 7, undefined])
  await next.keepFramesOf([{ mediaUrl: names[0]! }])
  expect(await found()).toEqual([7, undefined, undefined])
})
