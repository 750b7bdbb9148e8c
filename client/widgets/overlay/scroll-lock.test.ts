/*
 * Checks that nested locks hold the page until the last one is undone, and that the body's inline
 * styles and scroll position then come back.
 */
import { expect, test, vi } from 'vitest'
import { lockBodyScroll, unlockBodyScroll } from './scroll-lock.ts'

test('after two overlays have closed, the page scrolls again as before', () => {
  const scrollTo = vi.spyOn(window, 'scrollTo').mockReturnValue()
  vi.spyOn(window, 'scrollY', 'get').mockReturnValue(420)
  document.body.style.overflow = 'clip'
  const before = document.body.style.cssText

  lockBodyScroll()
  lockBodyScroll()
  unlockBodyScroll()
  // One lock is still held, so the body stays shifted up by the scroll position.
  expect(document.body.style.top).toBe('-420px')
  unlockBodyScroll()

  expect(document.body.style.cssText).toBe(before)
  expect(scrollTo).toHaveBeenCalledExactlyOnceWith({ top: 420, behavior: 'instant' })
  vi.restoreAllMocks()
  document.body.removeAttribute('style')
})
