import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'

// A visit that greets nobody yet, whatever other tests have shown.
vi.resetModules()
const { finishDesktopIntro, replayDesktopIntro } = await import('./desktop-intro.ts')
const { useGreeting } = await import('./greetings.ts')

const scopes: ReturnType<typeof effectScope>[] = []
beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  for (const scope of scopes.splice(0)) scope.stop()
  vi.advanceTimersByTime(30 * 60_000) // ends the visit
})

function greet(...given: Parameters<typeof useGreeting>) {
  const scope = effectScope()
  scopes.push(scope)
  const turn = scope.run(() => useGreeting(...given))
  return { isOpen: () => turn?.value, leave: () => scope.stop() }
}

test('what greets the player waits for what is more important, and one greeting is enough for a visit', async () => {
  const [isPosting, hasQuestion] = [ref(true), ref(true)]
  const tour = greet('tour', () => true)
  const question = greet('first-question', () => hasQuestion.value)
  const errand = greet('errand', () => isPosting.value)
  const open = async () => {
    await nextTick()
    return [errand.isOpen(), question.isOpen(), tour.isOpen()]
  }

  expect(await open()).toEqual([true, false, false])
  isPosting.value = false
  expect(await open()).toEqual([false, true, false])
  replayDesktopIntro()
  expect(await open()).toEqual([false, false, false])
  finishDesktopIntro()
  expect(await open()).toEqual([false, true, false])
  hasQuestion.value = false
  expect(await open(), 'the tour comes another time').toEqual([false, false, false])
  isPosting.value = true
  expect(await open()).toEqual([true, false, false])
  isPosting.value = false
  vi.advanceTimersByTime(30 * 60_000)
  expect(await open()).toEqual([false, false, true])
})

test('a greeting that turns out to have nothing to say leaves the visit to the next one', async () => {
  const isAsking = ref(true)
  greet(
    'update-log',
    () => isAsking.value,
    () => false,
  )
  const question = greet('cloud-question', () => true)
  await nextTick()
  expect(question.isOpen()).toBe(false)
  isAsking.value = false
  await nextTick()
  expect(question.isOpen()).toBe(true)
})
