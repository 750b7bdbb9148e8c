import { vi } from 'vitest'

/**
 * Waits until the page shows something, and can hear a click on it: Vue ignores one in the very millisecond in which it
 * has drawn a button.
 */
export async function drawn<Found>(find: () => Found) {
  const found = await vi.waitUntil(find)
  await new Promise((done) => setTimeout(done, 2))
  return found
}
