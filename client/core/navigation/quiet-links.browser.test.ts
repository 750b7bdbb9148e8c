/*
 * Hovers over a link in a real browser, then uses it by mouse and keyboard, and expects its
 * address to be missing only while the mouse rests on it. The listeners on the document note the
 * href when a press arrives, by which time quietLinks has put it back from its capturing listeners
 * on the window.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { quietLinks } from './quiet-links.ts'

test('a link under the mouse has no address for the browser to show, and still works in every way', async () => {
  document.body.innerHTML = '<a href="#clips">Clips</a><p>Beside it</p>'
  quietLinks()
  const link = page.getByRole('link', { name: 'Clips' })
  const followed = vi.fn<(address: string | null, button: number) => void>()
  for (const press of ['click', 'auxclick'] as const) {
    document.addEventListener(press, (event) => {
      followed((event.target as Element).getAttribute('href'), event.button)
      if (event.button > 0) event.preventDefault() // or it would open another window
    })
  }

  await link.hover()
  await expect.element(link).not.toHaveAttribute('href')
  await link.click()
  await link.click({ button: 'middle' })
  expect(followed.mock.calls).toEqual([
    ['#clips', 0],
    ['#clips', 1],
  ])

  // Clears what the first click left in the address, so that only Enter can account for the hash
  // expected below.
  location.hash = ''
  await page.getByText('Beside it').click()
  await link.hover()
  await userEvent.tab({ shift: true })
  await expect.element(link).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  expect(location.hash).toBe('#clips')

  await page.getByText('Beside it').hover()
  expect(link.element().outerHTML).toBe('<a href="#clips">Clips</a>')
})
