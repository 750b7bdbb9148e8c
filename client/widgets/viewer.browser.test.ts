/*
 * Tests in a real browser how the viewer opens, holds the focus and closes. `openViewer` mounts a
 * small page with a viewer and a modal, opens the viewer in the chosen way and returns the two
 * refs, through which a test can watch or change what is open. Closing takes time, so the tests
 * wait for it, and where nothing should happen, they wait a fixed time before they check.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { defineComponent, h, ref, useTemplateRef } from 'vue'
import { dismissTop } from '../core/navigation/back-dismiss.ts'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaModal from './KestovaModal.vue'
import KestovaViewer from './KestovaViewer.vue'

let unmount = () => {}
// The arrow function looks up `unmount` after the test. Passing the variable itself would register
// the empty function it starts with.
afterEach(() => unmount())

const content = () =>
  h('div', { style: 'width:300px' }, [
    h('video', { style: 'height:50px' }),
    h('button', 'Play'),
    h('p', 'A long caption'),
    h('input', { 'aria-label': 'Comment' }),
  ])

/** Opens a viewer with a text field, over a page with the button that opens it. `asks`: before it closes. */
async function openViewer({ asks = false, by = 'click' } = {}) {
  const isOpen = ref(false)
  const isAsking = ref(false)
  const Screen = defineComponent(() => {
    const viewer = useTemplateRef<InstanceType<typeof KestovaViewer>>('viewer')
    return () => [
      h('button', { onClick: () => (isOpen.value = true) }, 'Open'),
      isOpen.value &&
        h(
          KestovaViewer,
          {
            ref: 'viewer',
            label: 'Post',
            class: 'flex justify-center',
            // With `asks`, a dismissal only brings up the question, and the viewer stays.
            // Otherwise `close` starts the closing, and `isOpen` changes only when `onClosed`
            // reports its end.
            onDismiss: () => (asks ? (isAsking.value = true) : viewer.value?.close()),
            onClosed: () => (isOpen.value = false),
            onOpened: (focus) => focus(document.querySelector<HTMLElement>('.kestova-viewer button')),
          },
          content,
        ),
      h(KestovaModal, { visible: isAsking.value, title: 'Sure?', 'onUpdate:visible': (on) => (isAsking.value = on) }),
    ]
  })
  const shown = mount(Screen, { attachTo: document.body, global: { plugins: [testI18n()] } })
  unmount = () => shown.unmount()
  await page.viewport(1000, 600)
  // Tab reaches the "Open" button and Enter presses it, so the keyboard was used last.
  if (by === 'key') await userEvent.keyboard('{Tab}{Enter}')
  else if (by === 'click') await page.getByRole('button', { name: 'Open' }).click()
  else {
    // Nothing on the page has the focus, as when the pressed button is gone.
    await (by === 'shortcut' ? userEvent.keyboard('{F2}') : userEvent.click(document.body))
    // Opened directly, because a click on the button would give it the focus.
    isOpen.value = true
  }
  await expect.element(page.getByRole('dialog', { name: 'Post' })).toBeVisible()
  return { isOpen, isAsking }
}
const closes = (isOpen: { value: boolean }) => vi.waitFor(() => expect(isOpen.value).toBe(false))

test('Escape closes the topmost viewer, but not while the player is typing', async () => {
  const { isOpen, isAsking } = await openViewer()
  await page.getByLabelText('Comment').click()
  // The text field has the focus, so this Escape must not close the viewer. The check of `isOpen`
  // below covers it.
  await userEvent.keyboard('{Escape}')
  ;(document.activeElement as HTMLElement).blur()
  isAsking.value = true
  await expect.element(page.getByRole('dialog', { name: 'Sure?' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  // The modal must be gone before the next Escape, which is meant for the viewer.
  await vi.waitFor(() => expect(document.querySelectorAll('[role="dialog"]')).toHaveLength(1))
  expect(isOpen.value).toBe(true)
  await userEvent.keyboard('{Escape}')
  await closes(isOpen)
  // The focus returns to the button that opened the viewer.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Open'))
})

test('a question that Escape brings up waits for its answer', async () => {
  const { isAsking } = await openViewer({ asks: true })
  ;(document.activeElement as HTMLElement).blur()
  await userEvent.keyboard('{Escape}')
  // Time enough for the same key press to close the question again, if it were also taken as an
  // answer.
  await new Promise((later) => setTimeout(later, 300))
  expect(isAsking.value).toBe(true)
})

// A "link" runs the last branch of `openViewer`, a click on the body. The outline should appear
// only if a key was used last.
test.each([
  ['link', 'none'],
  ['key', 'solid'],
  ['shortcut', 'solid'],
])('the first focus in a viewer opened by a %s has the outline "%s"', async (by, outline) => {
  await openViewer({ by })
  await expect.element(page.getByRole('button', { name: 'Play' })).toHaveFocus()
  await expect.element(page.getByRole('button', { name: 'Play' })).toHaveStyle({ outlineStyle: outline })
})

test('Tab stays inside the viewer', async () => {
  await openViewer()
  await page.getByLabelText('Comment').click()
  // The text field is the last element of the content that takes the focus, so Tab has to go round
  // to the first.
  await userEvent.keyboard('{Tab}')
  expect(document.activeElement?.textContent).toBe('Play')
})

test('going back and clicking the backdrop close the viewer, selecting text beyond its edge does not', async () => {
  const { isOpen } = await openViewer()
  const backdrop = document.querySelector('.kestova-viewer')
  const text = document.querySelector('.kestova-viewer p')
  // Imitates a selection that starts in the text and is released over the backdrop, where the
  // browser then sends the click.
  text?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  backdrop?.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await new Promise((later) => setTimeout(later, 300))
  expect(isOpen.value).toBe(true)

  // The content is 300 px wide and centred in a window of 1000 px, so a click 5 px from the left
  // edge misses it.
  await page.elementLocator(document.querySelector('.kestova-viewer') as Element).click({ position: { x: 5, y: 300 } })
  await closes(isOpen)
  await page.getByRole('button', { name: 'Open' }).click()
  // Tried again until there is something to dismiss, so it dismisses just once.
  await vi.waitFor(() => expect(dismissTop()).toBe(true))
  await closes(isOpen)
})
