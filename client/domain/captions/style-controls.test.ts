/*
 * Mounts the caption style controls over a faked bridge and compares the `update` events they
 * emit. `open` prepares a signed-in player, the player's own fonts and the "minimal" preset, and
 * returns helpers that read the mounted controls. Nothing feeds the emitted changes back into the
 * props, so each choice within a test starts from the style that was passed to `open`.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import type { CaptionStyle } from '../../../shared/captions/caption-style.ts'
import { resolveCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import CaptionStyleControls from './CaptionStyleControls.vue'

async function open(style: CaptionStyle, ...ownFonts: string[]) {
  const fonts = ownFonts.map((familyName, index) => ({ id: `${index}`, familyName, originalFilename: 'a.ttf' }))
  fakeBridge({
    captions: {
      // Answers a copy because `removeFont` changes `fonts` in place: a `shallowRef` that is given
      // the same array again would not notice the removal.
      listFonts: async () => [...fonts],
      // An id is the font's place in the first list. After a removal the later fonts move up, so
      // ids fit only until then.
      removeFont: async (id: string) => fonts.splice(Number(id), 1).length > 0,
      getFontFaces: async () => [],
    },
  })
  const pinia = createPinia()
  useAuthenticationStore(pinia).token = 'token'
  const controls = mount(CaptionStyleControls, {
    props: { style: resolveCaptionStyle(style), preset: 'minimal' as const },
    global: { plugins: [testI18n(), pinia] },
  })
  // Lets the faked bridge's promises settle, so that the fonts are listed before a test looks at
  // them.
  await flushPromises()
  const select = (label: string) => {
    const found = controls.findAllComponents({ name: 'StudioSelect' }).find((each) => each.props('label') === label)
    if (!found) throw new Error(`There is no choice of ${label}`)
    return found
  }
  const fontOptions = () => select('Font').props('options') as { label: string; group: string }[]
  // `emitted` gives undefined when no event came, so "no change" reads as undefined and not as an
  // empty list.
  return { controls, select, fontOptions, changes: () => controls.emitted('update')?.flat() }
}

test('each font stands once: the own ones first, and at the end one that only the style still names', async () => {
  // "Inter" is both an own and a packaged font and stands only among the own ones; "Blocky" has
  // two files but one entry.
  const { fontOptions } = await open({ fontFamily: 'Gone' }, 'Inter', 'Blocky', 'Blocky')
  expect(
    fontOptions()
      .map(({ label }) => label)
      .join(),
  ).toBe('Inter,Blocky,Upload a font…,Uncut Sans,Poppins,Montserrat,Roboto,Gone')
})

test('an own font brings its one weight along, and gives way to the preset when it is removed', async () => {
  const { select, changes } = await open({ fontFamily: 'Blocky' }, 'Blocky', 'Curly')
  select('Font').vm.$emit('update:modelValue', 'Curly')
  select('Font').vm.$emit('update:modelValue', 'Roboto')
  expect(changes()).toEqual([{ fontFamily: 'Curly', fontWeight: 400 }, { fontFamily: 'Roboto' }])

  select('Font').vm.$emit('update:modelValue', '__upload-font')
  await flushPromises()
  // If the button were not found, the click would be skipped silently, but the last change would
  // then still be "Roboto" and the check below would fail.
  document.querySelector<HTMLElement>('[aria-label="Remove Blocky"]')?.click()
  await flushPromises()
  expect(changes()?.at(-1)).toEqual({ fontFamily: 'Inter', fontWeight: 500 })
})

// The sizes end at 8 and 400 px: one step before a limit the button still reaches it, and at the
// limit it emits nothing.
test.each([
  [399, 'Larger', 400],
  [400, 'Larger', undefined],
  [9, 'Smaller', 8],
  [8, 'Smaller', undefined],
])('at %i px, "%s" asks for %s', async (fontSizePx, name, asked) => {
  const { controls, changes } = await open({ fontSizePx })
  await controls.get(`[aria-label="${name}"]`).trigger('click')
  expect(changes()).toEqual(asked && [{ fontSizePx: asked }])
})
