import { createPinia, setActivePinia } from 'pinia'
import { effectScope, reactive } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { newPackDocument } from './document/pack-edits.ts'
import { useInterruptedDraft } from './use-interrupted-draft.ts'
import type { PackEditor } from './use-pack-editor.ts'

beforeEach(() => setActivePinia(createPinia()))

/** Opens the stored template, and ends with the session. */
function editAs(userId: string, rename?: string) {
  useAuthenticationStore().currentUser = { userId, displayName: userId }
  const document = reactive({ status: 'ready', packId: 'mine', isNew: false, draft: newPackDocument('Stored') })
  const scope = effectScope()
  scope.run(() => useInterruptedDraft(document as PackEditor['document'], () => rename !== undefined))
  const { name } = document.draft
  if (rename) document.draft.name = rename
  scope.stop()
  return name
}

test('what was not saved when the session ended waits for the player whose it is', () => {
  editAs('u1', 'Half done')
  expect([editAs('u2'), editAs('u1'), editAs('u1')]).toEqual(['Stored', 'Half done', 'Stored'])
})
