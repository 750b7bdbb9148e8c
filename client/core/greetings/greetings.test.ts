import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { finishDesktopIntro, replayDesktopIntro } from './desktop-intro.ts'
import { useGreeting } from './greetings.ts'

const scopes: ReturnType<typeof effectScope>[] = []
afterEach(() => scopes.forEach((scope) => scope.stop()))

function greet(...[name, isWaiting]: Parameters<typeof useGreeting>) {
  const scope = effectScope()
  scopes.push(scope)
  const turn = scope.run(() => useGreeting(name, isWaiting))
  return { isOpen: () => turn?.value, leave: () => scope.stop() }
}

test('what greets the player waits for what is more important, and one greeting is enough for a visit', async () => {
  vi.useFakeTimers()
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
