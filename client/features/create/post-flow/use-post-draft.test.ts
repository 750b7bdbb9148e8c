/*
 * Checks that an unfinished post is stored while its dialog is open and dropped once the dialog
 * closes. Each call of `open` stands for a new start of the program.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import type { CloudClip } from '../../../domain/cloud/index.ts'
import { usePostFlowStore } from '../../../domain/posts/post-flow.ts'
import { fakeService } from '../../../test/fakes.ts'
import { usePostDraft } from './use-post-draft.ts'

/** The dialog after a start of the program, which knows nothing but what was stored. */
async function open() {
  // A new Pinia drops what the stores held, so only a stored draft can reach the next dialog.
  setActivePinia(createPinia())
  useAuthenticationStore().setCurrentUser({ userId: 'ada', displayName: 'ada' })
  const flow = usePostFlowStore()
  flow.open()
  // The scope is never stopped, as in a crash: nothing gets the chance to clean up or save at the
  // end.
  const draft = effectScope().run(usePostDraft)!
  await nextTick()
  return { flow, draft }
}

test('a post outlives a crash while it is written, but not the end of its dialog', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {}) // there is no library
  fakeService({})
  const { caption, picked } = (await open()).draft
  picked.value = [{ cloudClipId: 'clip-1' } as CloudClip]
  caption.value = 'Look at this'
  await nextTick()
  const { flow, draft } = await open()
  expect([draft.caption.value, draft.picked.value]).toEqual(['Look at this', [{ cloudClipId: 'clip-1' }]])
  flow.close()
  // Watchers need this tick to notice the closed dialog before the next start.
  await nextTick()
  expect((await open()).draft.caption.value).toBe('')
})
