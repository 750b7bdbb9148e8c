import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { useProfileEditorStore } from './editor-session.ts'
import { InvalidDraft } from './profile-draft.ts'

/** Registers a draft with this number of changes. Saving it succeeds, unless it `fails`. */
function section(key: string, changes: number, fails = false) {
  const count = ref(changes)
  const saves = { count: 0 }
  return {
    key,
    saves,
    // Reads a ref, so that the store's computed sum follows each save and discard.
    changeCount: () => count.value,
    async save() {
      saves.count++
      if (fails) throw new Error('refused')
      count.value = 0
    },
    discard: () => void (count.value = 0),
  }
}

test('a failed section keeps only its own changes, and the next save only sends those', async () => {
  setActivePinia(createPinia())
  const editor = useProfileEditorStore()
  const [content, links, layout] = [section('content', 1), section('links', 2, true), section('layout', 1)]
  for (const each of [content, links, layout]) editor.register(each)
  expect(editor.unsavedCount).toBe(4)
  // The second call joins the save that is running, so each section is saved once here. The layout
  // is saved although the links fail before it.
  await Promise.all([editor.save(), editor.save()])
  expect([editor.saveState, editor.unsavedCount]).toEqual(['failed', 2])
  await editor.save()
  expect([content.saves.count, links.saves.count, layout.saves.count]).toEqual([1, 2, 1])
})

test('the tab with something to correct is opened', async () => {
  setActivePinia(createPinia())
  const editor = useProfileEditorStore()
  editor.register(section('content', 1, true))
  // Both sections fail, but only an `InvalidDraft` can be corrected by the player, so the content
  // tab doesn't stay open.
  editor.register({ ...section('links', 1), save: () => Promise.reject(new InvalidDraft()) })
  await editor.save()
  expect([editor.saveState, editor.tab]).toEqual(['failed', 'links'])

  // Sets the counts to 0, so the next save skips the two sections above.
  editor.discard()
  // No tab has this key. The box in the error leads to the layout tab instead.
  editor.register({ ...section('integrations', 1), save: () => Promise.reject(new InvalidDraft('', 'DISCORD')) })
  await editor.save()
  expect([editor.saveState, editor.tab, editor.focusSection]).toEqual(['failed', 'layout', 'DISCORD'])
})

test('removing a replaced section does not remove the new one', () => {
  setActivePinia(createPinia())
  const editor = useProfileEditorStore()
  const removeFirst = editor.register(section('content', 1))
  editor.register(section('content', 5))
  // Compares the section itself, not its key, so the replacement with 5 changes stays.
  removeFirst()
  expect(editor.unsavedCount).toBe(5)
})
