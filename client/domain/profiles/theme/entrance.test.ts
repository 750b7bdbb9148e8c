/*
 * Checks that the `motion-off` class on the document element keeps an entrance from animating
 * anything.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { runEntrance } from './entrance.ts'

const page = document.documentElement
afterEach(() => page.classList.remove('motion-off'))

test('a profile comes in at once for players who have switched animations off', () => {
  const root = document.createElement('main')
  root.animate = vi.fn<typeof root.animate>(() => ({ cancel() {} }) as Animation)
  runEntrance('fade-in', root)
  expect(root.animate).toHaveBeenCalledOnce()
  page.classList.add('motion-off')
  runEntrance('fade-in', root)
  // The count stays at the one call made before the class was set.
  expect(root.animate).toHaveBeenCalledOnce()
})
