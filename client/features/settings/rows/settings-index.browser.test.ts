/*
 * Runs in a real browser, because the marked entry depends on layout, scrolling and intersection.
 * The page starts with one group in a scroller 300px high and then grows to three groups and a
 * single row, which the index has to pick up. After each scroll the test waits for the mark, as
 * scroll events and observers report later.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { defineComponent, h, ref } from 'vue'
import '../../../style.css'
import { testI18n } from '../../../test/i18n.ts'
import DesktopSettingsIndex from './DesktopSettingsIndex.vue'
import DesktopSettingsRow from './DesktopSettingsRow.vue'
import SettingsGroup from './SettingsGroup.vue'

/**
 * Rows in a group share the label `inside`, which would show up among the entries if they were
 * listed one by one.
 */
const rows = (label: string) => Array.from({ length: 5 }, () => h(DesktopSettingsRow, { label }))
const entries = () => Array.from(document.querySelectorAll('nav li'), (entry) => entry.textContent?.trim())
const current = () => document.querySelector('[aria-current=location]')?.textContent?.trim()

test('the index lists groups and single rows in their order, and marks the visible one', async () => {
  // Both element refs are still null in the first render. Once they are filled, the page renders
  // again and hands them to the index.
  const [groups, scroller, content] = [ref(1), ref<HTMLElement | null>(null), ref<HTMLElement | null>(null)]
  const Page = defineComponent(() => () => [
    h(DesktopSettingsIndex, { target: content.value, scroller: scroller.value, collapsed: false }),
    h('div', { ref: scroller, style: 'height: 300px; overflow: auto' }, [
      h('div', { ref: content }, [
        ...Array.from({ length: groups.value }, (_, place) =>
          h(SettingsGroup, { title: `Group ${place}` }, () => rows('inside')),
        ),
        groups.value > 1 && h(DesktopSettingsRow, { label: 'Alone' }),
      ]),
    ]),
  ])
  mount(Page, { attachTo: document.body, global: { plugins: [testI18n()] } })
  // A single group isn't enough for the index to appear.
  expect(page.getByRole('navigation').query()).toBeNull()

  groups.value = 3
  await expect.element(page.getByRole('navigation')).toBeVisible()
  expect(entries()).toEqual(['Group 0', 'Group 1', 'Group 2', 'Alone'])

  // Far beyond the end, so the browser stops at the last possible position.
  scroller.value?.scrollTo({ top: 99_999 })
  await vi.waitFor(() => expect(current()).toBe('Alone'))
  document.querySelectorAll('section')[1]?.lastElementChild?.children[1]?.scrollIntoView()
  await vi.waitFor(() => expect(current()).toBe('Group 1'))
  scroller.value?.scrollTo({ top: 0 })
  await vi.waitFor(() => expect(current()).toBe('Group 0'))
  await page.getByRole('button', { name: 'Group 1' }).click()
  // The click marks the entry at once, before the scrolling has arrived.
  expect(current()).toBe('Group 1')
  await vi.waitFor(() => expect(scroller.value?.scrollTop).toBeLessThan(400))
  expect(current()).toBe('Group 1')
})
