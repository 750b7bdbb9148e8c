/*
 * Sends stream events through the real listeners and looks at what reaches a fake bridge and the
 * shared job service.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { announceStreamEvent } from '../../notifications/stream-events.ts'
import { useStyleApplyJobs } from './apply-jobs.ts'
import { useServiceRenders } from './service-renders.ts'

const ofAssistant = (metadata: object) =>
  announceStreamEvent({ type: 'ASSISTANT_RENDER', metadata: { quoteId: 'q', ...metadata } })

test('the program hears of finished films, and of what an assistant plans and starts', async () => {
  setActivePinia(createPinia())
  const status = { staged: 0, expected: 2, lost: 0, packId: 'neon', startedAt: 1, renderSec: 5 }
  const overlays = {
    collect: vi.fn<(film: object) => Promise<object>>(async () => ({ ok: true })),
    assistantQuote: vi.fn<(quote: object) => Promise<boolean>>(async () => true),
    assistantAdopt: async () => [{ clipId: 'play', clipName: 'Play', status }],
    applyStatus: async () => status,
  }
  fakeBridge({ overlays })
  // The listeners are tied to an effect scope, so the composable has to run inside a setup.
  inSetup(useServiceRenders)

  announceStreamEvent({ type: 'RENDER_READY', metadata: { jobId: 'j', clipBasename: 'a.mp4', startSec: 2.5 } })
  // Without a `jobId` the event is dropped, so one call remains; its missing `overlayIndex`
  // becomes 0.
  announceStreamEvent({ type: 'RENDER_READY', metadata: { clipBasename: 'a.mp4' } })
  expect(overlays.collect.mock.calls).toEqual([[{ jobId: 'j', clipBasename: 'a.mp4', startSec: 2.5, overlayIndex: 0 }]])

  // The empty entry between the commas is filtered out of the clip ids.
  ofAssistant({ stage: 'quote', clipIds: 'c1,,c2', packId: 'neon' })
  expect(overlays.assistantQuote.mock.calls).toEqual([[{ quoteId: 'q', clipIds: ['c1', 'c2'], packId: 'neon' }]])
  ofAssistant({ stage: 'started' })
  // The job appears only once the promise of the adoption has resolved. With 0 of 2 films staged
  // it then stays in the rendering phase.
  await flushPromises()
  expect(useStyleApplyJobs().jobs.get('play')).toMatchObject({ clipName: 'Play', expected: 2 })
})
