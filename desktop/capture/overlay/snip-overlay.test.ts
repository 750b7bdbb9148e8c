import { tmpdir } from 'node:os'
import { expect, test, vi } from 'vitest'
import { createFeedPosts } from '../../library/cloud/feed-posts.ts'
import type { AppWindow, Display } from '../../runtime/runtime.ts'
import { type CallOptions, failed, type ServiceApi } from '../../service/service-api.ts'
import { createSnipOverlay, type SnipOverlayOptions } from './snip-overlay.ts'

const capture = { pngBase64: 'AAAA', width: 4, height: 3, canPost: true, chime: true }

function setUp(more: Partial<SnipOverlayOptions> = {}) {
  const closed: number[] = []
  const saved: unknown[] = []
  let opened = 0
  const overlay = createSnipOverlay({
    windows: {
      displays: async (): Promise<Display[]> => [],
      open() {
        // Numbers the windows in the order they were opened, so that `closed` tells which one
        // went.
        const number = (opened += 1)
        return { on: () => () => {}, close: async () => void closed.push(number) } as Partial<AppWindow> as AppWindow
      },
    },
    bridge: { send() {} },
    findPlayer: async () => undefined,
    saveEdits: async (id, edits) => saved.push([id, edits]),
    post: async () => ({ ok: true, status: 201 }),
    tempFolder: tmpdir(),
    restoreFocus: async () => {},
    ...more,
  })
  return { overlay, closed, saved }
}

test('a second screenshot takes the place of the first, and posting it keeps its edits', async () => {
  const { overlay, closed, saved } = setUp()
  await overlay.open(capture, 'first')
  await overlay.open(capture, 'second')
  // Window 1 was closed by the second `open`; window 2 is still up.
  expect(closed).toEqual([1])
  expect(await overlay.handlers.post('Look', 'BBBB', 'The bell')).toEqual({ ok: true, status: 201 })
  expect([saved, overlay.isOpen()]).toEqual([[['second', { pngBase64: 'BBBB', title: 'The bell' }]], false])
  // The post before it closed the overlay, so there is no capture left to send.
  expect(await overlay.handlers.post()).toMatchObject({ ok: false, message: 'no capture in progress' })
})

test('a post that is cancelled on its way is not sent again once the connection breaks', async () => {
  const calls: CallOptions[] = []
  const call = async (_name: string, _question: object, options: CallOptions) => {
    calls.push(options)
    // Stays pending until the signal aborts, then answers like a broken connection, the kind of
    // failure that might invite another attempt.
    await new Promise((resolve) => options.signal?.addEventListener('abort', resolve))
    return failed('socket hang up')
  }
  const service = { call, session: () => new AbortController().signal } as unknown as ServiceApi
  const { overlay } = setUp({ post: createFeedPosts(service).postScreenshot })
  await overlay.open(capture, 'first')
  const posted = overlay.handlers.post('Look')
  // The picture is first written to a file, so the call doesn't happen at once; cancelling earlier
  // would miss the case under test.
  await vi.waitFor(() => expect(calls).toHaveLength(1))
  await overlay.handlers.cancel()
  expect(await posted).toMatchObject({ ok: false })
  expect(calls).toHaveLength(1)
})

// A lost title alone doesn't hold the player up, but a lost crop does. The third row fails before
// its edits are even read, since there is no library entry to save to.
test.each([
  ['only a title was lost', 'screenshot', undefined, 'The bell', { ok: true }],
  ['the crop was lost', 'screenshot', 'BBBB', undefined, { ok: false, message: "Couldn't save the crop" }],
  ['it has no entry', undefined, 'BBBB', '', { ok: false, message: "This screenshot isn't in your library" }],
] as const)('saving while the library fails: %s', async (_, id, picture, title, answer) => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const { overlay } = setUp({ saveEdits: () => Promise.reject(new Error('disk')) })
  await overlay.open(capture, id)
  expect(await overlay.handlers.save(picture, title)).toEqual(answer)
  // After a refusal the overlay stays open, so that the crop isn't lost with it.
  expect(overlay.isOpen()).toBe(!answer.ok)
  vi.restoreAllMocks()
})
