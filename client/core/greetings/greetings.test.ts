import { afterEach, expect, test } from 'vitest'
import { effectScope, ref } from 'vue'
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

test('what greets the player comes one after the other, however it started', () => {
  const [hasNews, hasQuestion] = [ref(false), ref(true)]
  const tour = greet('tour', () => true)
  const question = greet('first-question', () => hasQuestion.value)
  const news = greet('update-log', () => hasNews.value)
  const open = () => [news.isOpen(), question.isOpen(), tour.isOpen()]

  expect(open()).toEqual([false, true, false])
  hasNews.value = true
  expect(open()).toEqual([true, false, false])
  replayDesktopIntro()
  expect(open()).toEqual([false, false, false])
  finishDesktopIntro()
  news.leave()
  expect(open().slice(1)).toEqual([true, false])
  hasQuestion.value = false
  expect(open().slice(1)).toEqual([false, true])
})
