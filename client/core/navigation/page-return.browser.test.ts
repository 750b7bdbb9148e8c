import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createPageReturn } from './page-return.ts'

function drawRows(heightPx: number) {
  const row = (_: unknown, place: number) => `<div data-row="${place}" style="height: ${heightPx}px"></div>`
  document.body.innerHTML = Array.from({ length: 40 }, row).join('')
}

test('a long list comes back to the same row in a narrower window, although its entries are not drawn there', async () => {
  await page.viewport(900, 600)
  drawRows(200)
  window.scrollTo(0, 4000)
  history.replaceState({ position: 3, forward: '/posts/p1' }, '')
  const feed = createPageReturn()
  feed.stash({ userId: 'me', view: '' }, { fullPath: '/posts/p1' })

  await page.viewport(400, 600)
  drawRows(500)
  feed.take('me', '')
  window.scrollTo(feed.restoredScroll()!)
  expect(document.elementFromPoint(200, 300)?.getAttribute('data-row')).toBe('21')
})
