/*
 * Plays through visits by opening and leaving greetings and reading whose turn it is. `start`
 * loads fresh modules, and `greet` gives each greeting a scope of its own, which `leave` stops as
 * an unmounted dialog would. `isOpen` reads a computed and is right at once, but a greeting is
 * noted for the visit only in a post-flush effect, so a tick must pass before the next step can
 * rely on it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'

/**
 * Equals `VISIT_MS` in visit.ts. `isOver` compares with >=, so moving the clock by exactly this
 * much already ends the visit.
 */
const NEXT_VISIT_MS = 30 * 60_000

const scopes: ReturnType<typeof effectScope>[] = []
afterEach(() => {
  for (const scope of scopes.splice(0)) scope.stop()
})

/** The client as it starts, with what this machine remembers. */
async function start() {
  // Which greeting a visit has had lives in module variables. Fresh modules forget it, as a reload
  // does, and have only the stored time to go by.
  vi.resetModules()
  const intro = await import('./desktop-intro.ts')
  const { useGreeting } = await import('./greetings.ts')

  function greet(...given: Parameters<typeof useGreeting>) {
    const scope = effectScope()
    scopes.push(scope)
    const turn = scope.run(() => useGreeting(...given))
    return { isOpen: () => turn?.value, leave: () => scope.stop() }
  }
  return { ...intro, greet }
}

test('what greets the player waits for what is more important, and one greeting is enough for a visit', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { greet, replayDesktopIntro, finishDesktopIntro } = await start()
  const [isPosting, hasQuestion] = [ref(true), ref(true)]
  // Added in reverse order of importance, so that ORDER has to decide and not who came first.
  const tour = greet('tour', () => true)
  const question = greet('first-question', () => hasQuestion.value)
  const errand = greet('errand', () => isPosting.value)
  const open = async () => {
    await nextTick()
    return [errand.isOpen(), question.isOpen(), tour.isOpen()]
  }

  expect(await open()).toEqual([true, false, false])
  isPosting.value = false
  // The errand is always welcome and was never noted, so the visit's one greeting is still to be
  // had. The question takes it here, which is why it may return after the intro while the tour may
  // not follow it.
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

  // The visit is over by the clock, but `visitsGreeting` is cleared only when `useGreeting` is
  // called again, so the waiting tour stays shut.
  vi.setSystemTime(Date.now() + NEXT_VISIT_MS)
  expect(await open(), 'nothing comes up over what goes on').toEqual([false, false, false])
  tour.leave()
  const isUnseen = ref(true)
  const nextTour = greet('tour', () => isUnseen.value)
  expect(nextTour.isOpen()).toBe(true)
  // Lets the tour be noted. Leaving while it still waits then puts its name in place of the
  // object, and the next greeting called "tour" counts as the same one.
  await nextTick()
  nextTour.leave()
  const goesOn = greet('tour', () => isUnseen.value)
  expect(goesOn.isOpen(), 'interrupted, it goes on').toBe(true)
  await nextTick()
  // Must come before leaving: a tour that no longer waits leaves its object behind, which a new
  // tour doesn't match.
  isUnseen.value = false
  goesOn.leave()
  expect(greet('tour', () => true).isOpen(), 'another one is too much').toBe(false)
})

test('a new player is shown around and then left alone, even if Kestova starts again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const first = await start()
  await first.maybeShowDesktopIntro(
    () => true,
    () => false,
  )
  first.finishDesktopIntro()
  expect(first.greet('first-question', () => true).isOpen()).toBe(false)

  // The stored time is less than 30 minutes old, so `visitsGreeting` starts out as KEY, which is
  // no greeting's name and shuts the question out.
  const again = await start()
  expect(again.greet('first-question', () => true).isOpen()).toBe(false)

  vi.setSystemTime(Date.now() + NEXT_VISIT_MS)
  const later = await start()
  expect(later.greet('first-question', () => true).isOpen()).toBe(true)
})

test('a greeting that turns out to have nothing to say leaves the visit to the next one', async () => {
  const { greet } = await start()
  const isAsking = ref(true)
  // It waits, so it holds back the less important question, but with `isThere` false it is never
  // noted.
  greet(
    'update-log',
    () => isAsking.value,
    () => false,
  )
  const question = greet('cloud-question', () => true)
  await nextTick()
  expect(question.isOpen()).toBe(false)
  isAsking.value = false
  // The question is noted in this tick. Without it, the tour below would come first by ORDER and
  // push the question aside.
  await nextTick()
  expect(question.isOpen()).toBe(true)
  greet('tour', () => true)
  expect(question.isOpen(), 'what comes late is for another visit').toBe(true)
})

test('nothing comes up while the player writes, unless it is in the greeting itself', async () => {
  vi.useFakeTimers()
  const field = document.body.appendChild(document.createElement('input'))
  const { greet } = await start()
  const review = greet('session-review', () => true)
  await nextTick()
  field.focus()
  await nextTick()
  expect(review.isOpen(), 'it was there before').toBe(true)
  review.leave()

  // Created while the field has the focus, so its debounced `wasInField` starts out true. The blur
  // then starts the 1000 ms: after 900 it still counts as typing, after 1100 no longer.
  const later = greet('session-review', () => true)
  await nextTick()
  expect(later.isOpen()).toBe(false)
  field.blur()
  await vi.advanceTimersByTimeAsync(900)
  expect(later.isOpen(), 'on the way to a button').toBe(false)
  await vi.advanceTimersByTimeAsync(200)
  expect(later.isOpen()).toBe(true)
  field.remove()
})
