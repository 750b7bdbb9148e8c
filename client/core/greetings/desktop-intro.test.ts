/*
 * Plays through several starts of the client to check when the desktop intro opens. Each start
 * loads the module anew while localStorage stays, so only what was stored carries over from one to
 * the next. The small functions stand for the answers about a first launch and a running game.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const first = () => true
const later = () => false
const idle = () => false

/** The client as it starts, with what this machine remembers. */
async function start() {
  // Without this, the import would return the same module again, with `open` and `suppressed` left
  // over from the start before.
  vi.resetModules()
  const intro = await import('./desktop-intro.ts')
  return { ...intro, isOpen: () => intro.useDesktopIntro().open.value }
}
beforeEach(() => localStorage.clear())

test('the first start shows the intro until the player has finished it', async () => {
  const interrupted = await start()
  await interrupted.maybeShowDesktopIntro(first, idle)
  expect(interrupted.isOpen()).toBe(true)
  // Closes the intro without marking it as seen, so "pending" stays stored.
  interrupted.suppressDesktopIntro() // a game was started
  expect(interrupted.isOpen()).toBe(false)

  const next = await start()
  // This is no first launch any more; the stored "pending" alone opens the intro.
  await next.maybeShowDesktopIntro(later, idle)
  expect(next.isOpen()).toBe(true)
  next.finishDesktopIntro()

  const last = await start()
  // Even a player who would be eligible doesn't get it, since "seen" is stored by now.
  await last.maybeShowDesktopIntro(first, idle)
  expect(last.isOpen()).toBe(false)
})

test('the intro comes neither over a game nor to players from before it', async () => {
  const inGame = await start()
  await inGame.maybeShowDesktopIntro(first, () => true)
  expect(inGame.isOpen()).toBe(false)
  // The start during a game has already stored "pending", which would open the intro below
  // whatever `later` answers.
  localStorage.clear()
  const known = await start()
  await known.maybeShowDesktopIntro(later, idle)
  expect(known.isOpen()).toBe(false)
})
