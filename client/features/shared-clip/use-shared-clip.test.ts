/*
 * Tests the composable without its page, by changing the token while an answer is still pending.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import { useSharedClip } from './use-shared-clip.ts'

test('only the link that is open now counts, and one that leads nowhere says so', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({ 'GET /api/cloud-clips/shared/good': { title: 'Good' } })
  const token = ref('revoked')
  const clip = inSetup(() => useSharedClip(() => token.value))
  // The request for 'revoked' has no answer yet. Its late result must not replace the clip of
  // 'good'.
  token.value = 'good'
  await flushPromises()
  expect(clip.value?.title).toBe('Good')
  // An empty token leads to null.
  token.value = ''
  await flushPromises()
  expect(clip.value).toBeNull()
})
