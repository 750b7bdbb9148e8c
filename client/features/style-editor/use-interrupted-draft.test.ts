/*
 * Checks when unsaved changes survive an editor that closes without a question, and who gets them
 * back. Documents are filled by hand instead of being loaded, and effect scopes play the part of
 * the component that would own the watchers.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { newestDraft } from '../../core/session/kept-drafts.ts'
import { useEditorDocument } from './document/editor-document.ts'
import { newPackDocument } from './document/pack-edits.ts'
import { useInterruptedDraft } from './use-interrupted-draft.ts'

// Each test starts with fresh stores, so no player stays signed in from the one before.
beforeEach(() => setActivePinia(createPinia()))

/** Opens the stored template as this player, renames it if wanted, and ends the session or closes the editor. */
function editAs(userId: string, rename?: string) {
  useAuthenticationStore().currentUser = { userId, displayName: userId }
  const scope = effectScope()
  const document = scope.run(() => reactive(useEditorDocument()))!
  // The status is ready before the composable starts, so its immediate watcher restores a kept
  // draft right away.
  Object.assign(document, { packId: 'mine', draft: newPackDocument('Stored'), status: 'ready' })
  scope.run(() => useInterruptedDraft(document, () => rename !== undefined))
  // Read before the renaming, so the result tells whether a draft was restored.
  const { name } = document.draft
  if (rename) {
    document.draft.name = rename
    // Ends the session while the changes are still unsaved, which is what has to keep them.
    useAuthenticationStore().clearStore()
  }
  scope.stop()
  return name
}

test('unsaved changes are kept when the session ends, but only for their player', () => {
  editAs('u1', 'Half done')
  // The other player sees the stored template. The owner gets the draft once; it is taken out on
  // restoring, so the next visit finds the stored one again.
  expect([editAs('u2'), editAs('u1'), editAs('u1')]).toEqual(['Stored', 'Half done', 'Stored'])
})

/**
 * The key has to match the one that the composable builds from the pack's id.
 */
const isKept = () => newestDraft({ userId: 'u1', thing: 'template mine' }) !== undefined
test('a draft is kept when the machine shuts down, unless its player has discarded it', async () => {
  useAuthenticationStore().currentUser = { userId: 'u1', displayName: 'u1' }
  const scope = effectScope()
  const document = scope.run(() => reactive(useEditorDocument()))!
  Object.assign(document, { packId: 'mine', draft: newPackDocument('Stored'), status: 'ready' })
  const { giveUp } = scope.run(() => useInterruptedDraft(document, () => document.draft.name !== 'Stored'))!
  document.draft.name = 'Half done'
  // Nothing is written until the changes have paused for half a second, so this waits for it.
  await vi.waitFor(() => expect(isKept()).toBe(true))
  giveUp()
  // The draft still differs from the stored template here, but after giving up, leaving the page
  // must not bring it back.
  window.dispatchEvent(new Event('pagehide'))
  expect(isKept()).toBe(false)
  // A further change counts as new work. Leaving the page keeps it at once, without the pause.
  document.draft.name = 'Half done after all'
  window.dispatchEvent(new Event('pagehide'))
  expect(isKept()).toBe(true)
  scope.stop()
})
