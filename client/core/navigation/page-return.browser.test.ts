/*
 * Checks, with a hand-written `history.state`, that a page return finds the right scroll position
 * and the right snapshot.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createPageReturn } from './page-return.ts'

function drawRows(heightPx: number) {
  const row = (_: unknown, place: number) => `<div data-row="${place}" style="height: ${heightPx}px"></div>`
  document.body.innerHTML = Array.from({ length: 40 }, row).join('')
}

const goTo = (position: number, forward: string | null) => history.replaceState({ position, forward }, '')

test('a long list comes back to the same row in a narrower window, although its entries are not drawn there', async () => {
  await page.viewport(900, 600)
  drawRows(200)
  window.scrollTo(0, 4000)
  goTo(3, '/posts/p1')
  const feed = createPageReturn()
  feed.stash({ userId: 'me', view: '' }, { fullPath: '/posts/p1' })

  await page.viewport(400, 600)
  drawRows(500)
  feed.take('me', '')
  // The middle was at 4000 + 300 = 4300 px, about halfway down row 21. With rows of 500 px, that
  // point is near 10750 px. Scaling the offset by page height would give about 10000 and show row
  // 20.
  window.scrollTo(feed.restoredScroll()!)
  expect(document.elementFromPoint(200, 300)?.getAttribute('data-row')).toBe('21')
})

test('Back through pages of one kind, such as two hashtags, brings each as it was left', () => {
  const hashtags = createPageReturn()
  goTo(3, null)
  hashtags.stash({ userId: 'me', view: '/one' }, { fullPath: '/two' })
  goTo(4, null)
  hashtags.stash({ userId: 'me', view: '/two' }, { fullPath: '/one' })
  // Stands in for Back: `take` needs the position of the stash and a `forward` entry.
  goTo(3, '/two')
  expect(hashtags.take('me', '/one')?.view).toBe('/one')
})
