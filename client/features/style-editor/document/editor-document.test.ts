/*
 * Tests how the editor's document is created, saved, merged with foreign changes and refused,
 * against a fake store. `stubStore` returns the very object that the fake host reads and writes,
 * so a test can look at what was saved, or change the text behind the editor's back. The tests
 * edit `draft` in place, and the steps within one test build on each other because they share the
 * editor and the store.
 */
import { expect, test, vi } from 'vitest'
import { testI18n } from '../../../test/i18n.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useEditorDocument } from './editor-document.ts'
import { problemText } from './pack-checks.ts'
import { addElement, putOnWholeClip } from './pack-edits.ts'
import { setAtPath } from './set-at-path.ts'

const summary = (id: string) => ({ ok: true, summary: { id } })

/** A fake host that stores templates. */
function stubStore(stored: Record<string, string> = {}) {
  vi.stubGlobal('electronAPI', {
    stylePacks: {
      get: async (id: string) => {
        if (!(id in stored)) return { ok: false, reason: 'not-found' }
        // A text that ends in an open bracket counts as half written. The last test appends
        // `sounds: [` to get this answer.
        if (stored[id]?.endsWith('[')) return { ok: false, reason: 'invalid', issues: [] }
        return { ok: true, id, source: stored[id], builtin: false }
      },
      save: async (source: string) => {
        stored['mine'] = source
        return summary('mine')
      },
      createPackFromSource: async (source: string) => {
        // The id goes into the text too, because the editor reads a new template back after
        // creating it.
        stored['kill-feed'] = source.replace('id: new', 'id: kill-feed')
        return summary('kill-feed')
      },
    },
  })
  return stored
}

test('a new template can be saved once it draws something, and gets an id then', async () => {
  const stored = stubStore()
  const editor = inSetup(useEditorDocument)
  await editor.load('new')
  expect(editor.drawable.value).toMatchObject({ name: '' })
  await editor.load('new', 'Kill feed')
  // A new template is dirty without any edit, as nothing is stored yet. Only the missing content
  // prevents saving here.
  expect([editor.dirty.value, editor.readiness.value, editor.canSave.value]).toEqual([true, 'needs-content', false])
  const { id } = addElement(editor.draft.value, 'text', 'Title', 'GG')
  expect(editor.readiness.value).toBe('needs-trigger')
  putOnWholeClip(editor.draft.value, id)
  const saving = editor.save()
  // `save` has copied the draft before its first wait, so the stored text still says "Kill feed".
  // The draft then differs from what was sent: it only takes over the new id and stays dirty, and
  // `discard` brings the old name back.
  editor.draft.value.name = 'Feed' // while it is being saved
  await saving
  expect([editor.packId.value, editor.draft.value.id, editor.dirty.value]).toEqual(['kill-feed', 'kill-feed', true])
  editor.discard()
  expect([editor.draft.value.name, editor.dirty.value]).toEqual(['Kill feed', false])
  expect(Object.keys(stored)).toEqual(['kill-feed'])
})

test("a template with an invalid colour can't be saved, and the canvas shows the last valid one", async () => {
  stubStore({
    mine: 'id: mine\nname: Mine\nschemaVersion: 2\nelements: [{ id: a, name: A, type: star, fill: "#FF0000" }]\ntriggers: [{ on: { wholeClip: true }, elementIds: [a] }]\n',
  })
  const editor = inSetup(useEditorDocument)
  await editor.load('mine')
  const [star] = editor.draft.value.elements
  setAtPath(star ?? {}, 'fill', 'red')
  // An empty name prevents saving but not drawing. That's why the canvas later shows the new
  // colour together with the empty name, while `canSave` stays false.
  setAtPath(star ?? {}, 'name', '')
  await vi.waitFor(() =>
    expect(editor.problems.value.get('element:a/fill')?.message).toBe('expected #RRGGBB or #RRGGBBAA'),
  )
  const noName = editor.problems.value.get('element:a/name')
  expect(noName && problemText(testI18n().global.t, noName)).toBe("Can't be empty")
  expect(editor.drawable.value?.elements[0]).toMatchObject({ fill: '#FF0000' })
  expect(await editor.save()).toEqual({ ok: false, reason: 'invalid-draft' })
  setAtPath(star ?? {}, 'fill', '#00FF00')
  await vi.waitFor(() => expect(editor.drawable.value?.elements[0]).toMatchObject({ fill: '#00FF00', name: '' }))
  expect(editor.canSave.value).toBe(false)
})

test('saving keeps changes that a text editor has made to the template meanwhile', async () => {
  const text = `id: mine
name: Mine
schemaVersion: 2
elements:
  - { id: a, name: A, type: star, fill: "#FF0000" }
  - { id: b, name: B, type: star }
triggers: [{ on: { wholeClip: true }, elementIds: [a, b] }]
`
  const stored = stubStore({ mine: text })
  const editor = inSetup(useEditorDocument)
  await editor.load('mine')
  setAtPath(editor.draft.value.elements[0] ?? {}, 'xPercent', 0.25)
  // The two sides change different fields: the text gets a name, a comment and a colour, the draft
  // a position. All of them must survive, including the comment, which exists only in the text.
  stored['mine'] = text.replace('name: Mine', 'name: Ours # both').replace('#FF0000', '#00FF00')
  await editor.save()
  expect(stored['mine']).toContain('name: Ours # both')
  expect(stored['mine']).toContain('fill: "#00FF00", xPercent: 0.25')
  expect([editor.draft.value.name, editor.dirty.value]).toEqual(['Ours', false])

  const { id } = addElement(editor.draft.value, 'text', 'Shout', 'GG')
  putOnWholeClip(editor.draft.value, id)
  // The rule began as [a, b]. The draft adds the new text to it, and the stored text swaps b for
  // c. Merged, b is gone because one side removed it, and both additions stay, those of the draft
  // first.
  stored['mine'] = stored['mine']
    ?.replace('type: star }', 'type: star }\n  - { id: c, name: C, type: star }')
    .replace('[a, b]', '[a, c]')
  await editor.save()
  expect(editor.draft.value.triggers).toMatchObject([{ elementIds: ['a', id, 'c'] }])

  // `resume` puts the older source back as the base of the merge. Compared with it, "Theirs" is a
  // change of the stored text and `maxOverlays` one of the draft, so saving keeps both.
  const [draft, source] = [{ ...editor.draft.value, maxOverlays: 9 }, editor.savedSource.value ?? '']
  stored['mine'] = source.replace('Ours', 'Theirs')
  await editor.load('mine')
  editor.resume(draft, source)
  await editor.save()
  expect(editor.draft.value).toMatchObject({ name: 'Theirs', maxOverlays: 9 })

  setAtPath(editor.draft.value.elements[0] ?? {}, 'xPercent', 0.5)
  // A refused save must leave the half-written text untouched and the draft unsaved.
  const halfWritten = (stored['mine'] += '\nsounds: [')
  expect(await editor.save()).toEqual({ ok: false, reason: 'unreadable' })
  expect([stored['mine'], editor.dirty.value]).toEqual([halfWritten, true])
})
