/*
 * Mounts dialogs, drawers, selects and menus in a real browser and drives them with keys, clicks
 * and touch events, mostly to check where the focus lands. Each test keeps its state in refs that
 * the render function passed to `show` reads, so that a change made by a widget comes back to it
 * as a new prop. `show` also stores how to unmount its tree, and the hook after each test runs
 * that. Much of what is checked happens after a render or an animation, so the tests poll for it
 * instead of checking once.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, nextTick, ref, type VNode } from 'vue'
import { dismissTop } from '../core/navigation/back-dismiss.ts'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaMobileDrawer from './KestovaMobileDrawer.vue'
import KestovaMenu from './KestovaMenu.vue'
import KestovaModal from './KestovaModal.vue'
import KestovaSelect from './KestovaSelect.vue'
import { MenuPanel, useMenuSurface } from './menu/index.ts'

/**
 * Does nothing until `show` replaces it, so the hook can run even if a test fails before it mounts
 * anything.
 */
let unmount = () => {}
afterEach(() => unmount())

/**
 * Attached to the body because elements outside the document can neither take the focus nor be
 * measured. Call it once per test: a second call would overwrite `unmount` and leave the first
 * tree on the page.
 */
function show(render: () => VNode[]) {
  const shown = mount({ render }, { attachTo: document.body, global: { plugins: [testI18n()] } })
  unmount = () => shown.unmount()
}
/**
 * Has to be called inside the render function: reading `open.value` there is what makes Vue render
 * again when it changes.
 */
const openedBy = (open: { value: boolean }) => ({
  visible: open.value,
  'onUpdate:visible': (visible: boolean) => (open.value = visible),
})
const listbox = () => document.querySelector('[role="listbox"]')
const dialog = () => document.querySelector('[role="dialog"]')
const comments = () => Array.from({ length: 60 }, (_, line) => h('p', `Comment ${line}`))
/**
 * The label wins over the text, so a select's trigger reads as "Sort: Most liked". If nothing has
 * the focus, this is the text of the whole body, which matches no expected name.
 */
const focused = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent?.trim()
const focusMovesTo = (name: string) => vi.waitFor(() => expect(focused()).toBe(name))

test('a select inside a dialog can be used by keyboard alone', async () => {
  await page.viewport(800, 600)
  const open = ref(false)
  const sort = ref('newest')
  const options = [
    { value: 'newest', label: 'Newest first' },
    { value: 'oldest', label: 'Oldest first' },
    { value: 'liked', label: 'Most liked' },
  ]
  const select = () =>
    h(KestovaSelect<string>, {
      options,
      label: 'Sort',
      modelValue: sort.value,
      'onUpdate:modelValue': (next: string) => (sort.value = next),
    })
  show(() => [
    h('button', { onClick: () => (open.value = true) }, 'Sort clips'),
    h(KestovaModal, { ...openedBy(open), title: 'Clips' }, select),
  ])

  await userEvent.keyboard('{Tab}{Enter}')
  await focusMovesTo('Close')
  // Tab goes from the close button to the select, and the arrow key opens its list at the chosen
  // option.
  await userEvent.keyboard('{Tab}{ArrowDown}')
  await focusMovesTo('Newest first')
  // Going up from the first option wraps round to the third, "Most liked".
  await userEvent.keyboard('{ArrowUp}{Enter}')
  await focusMovesTo('Sort: Most liked')
  expect(sort.value).toBe('liked')

  await userEvent.keyboard('{Enter}')
  await focusMovesTo('Most liked')
  // Escape may only close the list here. The dialog below it has to stay open, and the focus
  // returns to the select.
  await userEvent.keyboard('{Escape}')
  await focusMovesTo('Sort: Most liked')
  expect(open.value).toBe(true)

  await userEvent.keyboard('{Enter}')
  await focusMovesTo('Most liked')
  expect(dismissTop()).toBe(true) // the mouse's back button does the same
  await focusMovesTo('Sort: Most liked')
  expect(open.value).toBe(true)
  // With the list gone, the same key now reaches the dialog, and the focus goes back to the button
  // that opened it.
  await userEvent.keyboard('{Escape}')
  await focusMovesTo('Sort clips')
})

test('when a dialog removes the row that opened it, the next row gets the focus', async () => {
  await page.viewport(800, 600)
  const names = ref(['Brandt', 'Sefa', 'Tamsin'])
  const asked = ref<string>()
  // The filter has to run before `asked` is cleared, since it compares with it; the other way
  // round, no name would be removed. Both changes end up in one render, so the row and the dialog
  // go together.
  const remove = () => {
    names.value = names.value.filter((name) => name !== asked.value)
    asked.value = undefined
  }
  // The key ties each button to its name. Without it, Vue would reuse Sefa's button for Tamsin,
  // and the button that opened the dialog would not disappear.
  const row = (name: string) => h('li', { key: name }, h('button', { onClick: () => (asked.value = name) }, name))
  show(() => [
    h('ul', names.value.map(row)),
    h(KestovaModal, { visible: asked.value !== undefined, title: 'Remove?', closable: false }, () =>
      h('button', { onClick: remove }, 'Remove'),
    ),
  ])
  await userEvent.keyboard('{Tab}{Tab}{Enter}')
  await focusMovesTo('Remove')
  await userEvent.keyboard('{Enter}')
  // Sefa's row is gone, so the focus goes to the one that followed it.
  await focusMovesTo('Tamsin')
  await userEvent.keyboard('{Enter}')
  await focusMovesTo('Remove')
  await userEvent.keyboard('{Enter}')
  // Tamsin was the last row, so there is no next one and the focus falls back to the row before.
  await focusMovesTo('Brandt')
  expect(names.value).toEqual(['Brandt'])
})

test('when a dialog disables the button that opened it, the control before that gets the focus', async () => {
  await page.viewport(800, 600)
  const [open, isPicked] = [ref(false), ref(true)]
  // Closes the dialog and disables its opener in the same render, so the opener can't take the
  // focus back.
  const ban = () => ([open.value, isPicked.value] = [false, false])
  show(() => [
    h('input', { 'aria-label': 'Player' }),
    h('p', h('button', { disabled: !isPicked.value, onClick: () => (open.value = true) }, 'Ban')),
    h(KestovaModal, { ...openedBy(open), title: 'Ban?' }, () => h('button', { onClick: ban }, 'Yes')),
  ])
  await userEvent.keyboard('{Tab}{Tab}{Enter}')
  await focusMovesTo('Close')
  await userEvent.keyboard('{Tab}{Enter}')
  await focusMovesTo('Player')
  expect(open.value).toBe(false)
})

test('a menu skips disabled items, finds items by their first letters, and closes with Tab and Escape', async () => {
  await page.viewport(800, 600)
  const items = [
    { key: 'refresh', label: 'Aktualisieren', disabled: true },
    { key: 'folders', label: 'Aufnahmeordner mit anderen Programmen gemeinsam verwenden' },
    { key: 'games', label: 'Unterstützte Spiele' },
  ]
  show(() => [
    h(
      KestovaMenu<{ key: string; label: string }>,
      { items, label: 'Mehr' },
      { trigger: ({ toggle }: { toggle: (event: Event) => void }) => h('button', { onClick: toggle }, 'Mehr') },
    ),
    h('button', 'Weiter'),
  ])

  await userEvent.keyboard('{Tab}{Enter}')
  // The first item is disabled, so the menu opens with the focus on the second.
  await focusMovesTo(items[1]!.label)
  const words = document.activeElement?.querySelector('span')
  // An inline element has one rectangle per line, so a single one means that the long label
  // doesn't wrap. Equal widths on the next line mean that none of it is cut off.
  expect(words?.getClientRects()).toHaveLength(1)
  expect(words?.scrollWidth).toBe(words?.clientWidth)
  // A small letter finds the item with a capital one.
  await userEvent.keyboard('u')
  await focusMovesTo('Unterstützte Spiele')
  // Down from the last item wraps round and passes over the disabled first one.
  await userEvent.keyboard('{ArrowDown}')
  await focusMovesTo(items[1]!.label)
  await userEvent.keyboard('{Tab}')
  await focusMovesTo('Weiter')

  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}')
  await focusMovesTo(items[1]!.label)
  // Leaves the focus on no item, so the menu has to notice Escape even when the key isn't pressed
  // inside it.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(document.querySelector('[role="menu"]')).toBeNull())
})

test('Tab stays inside a menu with a search field, and stops at one of its options', async () => {
  const Picker = {
    setup() {
      // Only the options count as items here, which is why the arrow keys' list leaves out the
      // search field.
      const surface = useMenuSurface(() => false, { width: 200, height: 100 }, { itemSelector: '[role="option"]' })
      return () => [
        h('button', { onClick: surface.toggle }, 'Games'),
        h(MenuPanel, { surface, role: 'dialog', label: 'Games' }, () => [
          h('input', { 'aria-label': 'Search' }),
          h('button', { role: 'option' }, 'One'),
          h('button', { role: 'option' }, 'Two'),
        ]),
      ]
    },
  }
  show(() => [h(Picker)])
  await userEvent.keyboard('{Tab}{Enter}')
  // The focus starts at the first option although the search field comes before it.
  await focusMovesTo('One')
  // Skips "Two" and wraps round to the field: all options together are a single stop for Tab.
  await userEvent.keyboard('{Tab}')
  expect(focused()).toBe('Search')
  await userEvent.keyboard('{Tab}')
  expect(focused()).toBe('One')
})

test('a click on a select’s row chooses it, whatever the slot draws in it', async () => {
  const font = ref('Inter')
  const options = [
    { value: 'Inter', label: 'Inter' },
    { value: 'Lora', label: 'Lora' },
  ]
  // Both rows draw the same "Aa", so neither their text nor the clicked element tells which value
  // is meant. That is also why the row is picked by its position below.
  const drawn = { option: () => h('i', 'Aa') }
  show(() => [
    h(
      KestovaSelect<string>,
      { options, label: 'Font', modelValue: font.value, 'onUpdate:modelValue': (next: string) => (font.value = next) },
      drawn,
    ),
  ])
  await page.getByRole('button', { name: 'Font: Inter' }).click()
  await page.getByRole('option').last().click()
  await vi.waitFor(() => expect(focused()).toBe('Font: Lora'))
})

test('a delayed scroll event leaves a new menu open, and the next one closes it', async () => {
  await page.viewport(800, 600)
  const options = [{ value: 'newest', label: 'Newest first' }]
  show(() => [
    h('div', { style: 'height: 900px' }),
    h(KestovaSelect, { options, label: 'Sort', modelValue: 'newest' }),
    h('div', { style: 'height: 2000px' }),
  ])

  // The position changes at once, but the browser sends the scroll event only with a later frame.
  // The button, 900 px down the page, is now about 300 px below the window's top edge.
  window.scrollTo(0, 600)
  // A direct `click()` opens the list before that event arrives; an awaited click would give it
  // time to come first.
  document.querySelector<HTMLElement>('[aria-haspopup]')?.click()
  // Three frames are enough for the delayed event to arrive while the list is open.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  expect(listbox()).not.toBeNull()
  // Moves the button by only 50 px, so it is still in view: the list closes because of the
  // scrolling itself.
  window.scrollTo(0, 650)
  await vi.waitFor(() => expect(listbox()).toBeNull())
  window.scrollTo(0, 0)
})

test('a half-open sheet scrolls to its last row and keeps its buttons visible', async () => {
  await page.viewport(390, 800)
  const open = ref(true)
  show(() => [
    h(
      KestovaModal,
      { ...openedBy(open), title: 'Comments', mobileGrabber: true },
      { default: comments, footer: () => h('button', 'Send') },
    ),
  ])
  // A missing element counts as infinitely low, so the comparisons below fail instead of passing
  // by accident.
  const below = (selector: string) => dialog()?.querySelector(selector)?.getBoundingClientRect().bottom ?? Infinity
  // Waits until the sheet has finished opening: it covers 60% of 800 px, which puts its top at
  // 320.
  await vi.waitFor(() => expect(dialog()?.getBoundingClientRect()).toMatchObject({ top: 320, bottom: 800 }))
  dialog()?.querySelector('p:last-of-type')?.scrollIntoView()
  expect(below('footer button')).toBeLessThanOrEqual(800)
  // The last comment has to end above the footer, not behind it. Without a footer the limit is 0,
  // and the check fails.
  expect(below('p:last-of-type')).toBeLessThanOrEqual(
    dialog()?.querySelector('footer')?.getBoundingClientRect().top ?? 0,
  )
})

test('a phone’s keyboard leaves the field in view that is being written in', async () => {
  await page.viewport(360, 640)
  show(() => [h(KestovaMobileDrawer, { visible: true, title: 'Links' }, () => [...comments(), h('input')])])
  const field = await vi.waitUntil(() => document.querySelector('input'))
  // The field comes after sixty comments and is out of view. Without `preventScroll` the browser
  // would scroll to it by itself, and the test would prove nothing.
  field.focus({ preventScroll: true })

  // Imitates a keyboard that covers 300 of the 640 px. The changed getter tells nobody, so the
  // resize event has to be sent by hand.
  const free = vi.spyOn(VisualViewport.prototype, 'height', 'get').mockReturnValue(340)
  window.visualViewport?.dispatchEvent(new Event('resize'))
  await vi.waitFor(() => expect(field.getBoundingClientRect().bottom).toBeLessThanOrEqual(340))
  free.mockRestore()
})

test('a long text in a dialog can be scrolled by keyboard alone', async () => {
  await page.viewport(800, 600)
  const open = ref(true)
  show(() => [h(KestovaModal, { ...openedBy(open), title: 'Terms' }, comments)])
  await focusMovesTo('Close')
  // The text has no control of its own, so its scrolling container has to be a stop for Tab.
  await userEvent.keyboard('{Tab}{End}')
  await vi.waitFor(() => expect(document.activeElement?.scrollTop).toBeGreaterThan(0))
})

test("going back closes what was opened last, but not what can't be closed", async () => {
  const [sheet, update] = [ref(true), ref(false)]
  // The dialog comes first in the tree but is opened last, so the order of opening can't be
  // mistaken for the order of rendering.
  show(() => [
    h(KestovaModal, { ...openedBy(update), title: 'Updating', closable: false }),
    h(KestovaMobileDrawer, { ...openedBy(sheet), title: 'Comments' }),
  ])
  update.value = true
  await nextTick()
  // `dismissTop` returns true although nothing closes: the dialog that can't be closed uses up the
  // step back and shields the sheet below it.
  expect([dismissTop(), update.value, sheet.value]).toEqual([true, true, true])
  update.value = false
  await nextTick()
  expect([dismissTop(), sheet.value]).toEqual([true, false])
  await nextTick()
  expect(dismissTop()).toBe(false)
})

test('dragging the content pulls the sheet down, unless the content can still scroll', async () => {
  const open = ref(true)
  show(() => [h(KestovaMobileDrawer, { ...openedBy(open), title: 'Comments' }, comments)])
  // The sheet's top as a share of the window's height, so it doesn't depend on the window's size.
  const shareHidden = () => (dialog()?.getBoundingClientRect().top ?? 0) / window.innerHeight
  await vi.waitFor(() => expect(shareHidden()).toBeCloseTo(0.4)) // the sheet is half open

  const comment = dialog()?.querySelector('p:nth-of-type(5)')
  const content = comment?.parentElement
  if (!comment || !content) throw new Error('the sheet is empty')
  const touch = (type: string, clientY: number) => {
    // A real `touchend` lists only the fingers that are still on the screen, hence none.
    const touches = type === 'touchend' ? [] : [new Touch({ identifier: 1, target: comment, clientY })]
    comment.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }))
  }
  const flingDown = () => {
    touch('touchstart', 300)
    for (const y of [320, 360, 420, 480]) touch('touchmove', y)
    touch('touchend', 480)
  }

  // The content can still scroll up by 50 px, so the pull belongs to it and the sheet stays.
  // Touches made by script don't scroll, so the position has to be set by hand.
  content.scrollTop = 50
  flingDown()
  expect(open.value).toBe(true)
  content.scrollTop = 0
  flingDown()
  // The state changes during the `touchend` itself; the element only leaves the page later.
  expect(open.value).toBe(false)
  await vi.waitFor(() => expect(dialog()).toBeNull())
})

test('on a phone a dialog is a sheet, and closing it returns the focus to the menu’s trigger', async () => {
  await page.viewport(390, 800)
  const open = ref(false)
  show(() => [
    h(
      KestovaMenu<{ key: string; label: string }>,
      { items: [{ key: 'rename', label: 'Rename' }], label: 'Clip actions', onSelect: () => (open.value = true) },
      { trigger: ({ toggle }: { toggle: (event: Event) => void }) => h('button', { onClick: toggle }, 'Clip') },
    ),
    h(KestovaModal, { ...openedBy(open), title: 'Rename clip' }, () => h('input', { autofocus: true })),
  ])

  await userEvent.keyboard('{Tab}{Enter}')
  // In a narrow window the focus lands on the menu as a whole, so the arrow key below is needed to
  // reach its first item.
  await focusMovesTo('Clip actions')
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('INPUT'))
  const sheet = document.activeElement?.closest('[role="dialog"]')
  await vi.waitFor(() => expect(sheet?.getBoundingClientRect()).toMatchObject({ width: 390, bottom: 800 }))

  await vi.waitFor(() => expect(document.querySelectorAll('[role="dialog"]')).toHaveLength(1)) // the menu has closed
  await page.viewport(800, 390) // the phone is rotated
  // The open dialog adapts to the wider window: it no longer spans it, but is 480 px wide.
  await vi.waitFor(() => expect(dialog()?.getBoundingClientRect().width).toBe(480))
  await userEvent.keyboard('{Escape}')
  // The menu item that opened the dialog is long gone, so the focus goes to the button that opened
  // the menu.
  await focusMovesTo('Clip')
})
