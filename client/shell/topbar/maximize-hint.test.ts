/*
 * Starts the hint afresh twice over the same localStorage, to check that a greeting hides it and
 * that it doesn't return on the next start.
 */
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'

/** The client as it starts in a small window: whether it suggests a larger one. */
async function start() {
  // wasShown lives in the module, so only a fresh import reads the stored flag again, as a new
  // start of the client does.
  vi.resetModules()
  const { useMaximizeHint } = await import('./maximize-hint.ts')
  const { noteGreeting } = await import('../../core/greetings/visit.ts')
  const hint = effectScope().run(() => useMaximizeHint(true, false))
  return { noteGreeting, isShown: () => hint?.isHintShown.value }
}

test('the hint at the window’s size comes once, and makes way for what greets the player', async () => {
  const { isShown, noteGreeting } = await start()
  expect(isShown()).toBe(true)
  noteGreeting('tour')
  await nextTick()
  expect(isShown()).toBe(false)
  localStorage.removeItem('kestova.greetedAt')
  expect((await start()).isShown()).toBe(false)
})
