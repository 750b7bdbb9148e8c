/*
 * Tests in a real browser where toasts are placed, since that depends on the layout of the page
 * below them. Each test fills the body with controls of known height, mounts the host and compares
 * positions. The first has a small control and a big one, the second has more toasts than fit
 * between its fields.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import '../../style.css'
import { KestovaToastHost } from './index.ts'

test('a toast leaves controls free but may cover cards, and closes when it is tapped', async () => {
  await page.viewport(400, 800)
  document.body.innerHTML = `
    <div style="height: 100vh">
      <button style="display: block; width: 100%; height: 48px">Search</button>
      <button style="display: block; width: 100%; height: 400px">Card</button>
    </div>`
  const host = mount(KestovaToastHost, { attachTo: document.body })
  useKestovaToast().showAchievement('100 clips', 'You have a type')
  const toast = page.getByText('100 clips')
  await expect.element(toast).toBeVisible()
  // The click fails if the toast lies over the button.
  await page.getByText('Search').click()
  // The card begins below the 48px button and is 400px high, so a top under 100 means that the
  // toast lies on the card instead of moving below it.
  expect(document.querySelector('.toast-stack')?.getBoundingClientRect().top).toBeLessThan(100)
  await toast.click()
  await expect.element(toast).not.toBeInTheDocument()
  host.unmount()
})

test('if there are many toasts, only as many as cover no control are shown, the important ones first', async () => {
  await page.viewport(400, 800)
  // Each field takes 40 + 90 = 130px, which leaves gaps of 90px for the toasts.
  const field = '<input style="display: block; width: 100%; height: 40px; margin-bottom: 90px">'
  document.body.innerHTML = `<div style="height: 100vh">${field.repeat(6)}</div>`
  const host = mount(KestovaToastHost, { attachTo: document.body })
  const toast = useKestovaToast()
  // The error is the oldest toast, so it would be the first to go if only age counted.
  toast.showError('Not sent', { label: 'Retry', run: () => {} })
  for (const title of ['First', 'Second', 'Third']) toast.showAchievement(title, 'You have a type')
  await expect.element(page.getByText('Retry')).toBeVisible()
  await expect.element(page.getByText('Third')).not.toBeInTheDocument()
  const fields = page.getByRole('textbox').elements()
  const stack = document.querySelector('.toast-stack')?.getBoundingClientRect()
  const isUnder = (each: Element) => {
    const { top, bottom } = each.getBoundingClientRect()
    // An overlap of up to 24px at either edge of the stack doesn't count as covering.
    return stack && top < stack.bottom - 24 && bottom > stack.top + 24
  }
  expect(fields.filter(isUnder)).toEqual([])
  host.unmount()
})
