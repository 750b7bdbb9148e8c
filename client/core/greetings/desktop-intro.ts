import { readonly, ref } from 'vue'
import { replaysOneTimePrompts } from '../one-time-prompts.ts'
import { readStored, writeStored } from '../stored-values.ts'
import { noteGreeting } from './visit.ts'

const KEY = 'kestova.desktopIntro'

const open = ref(false)
/** A game was started; the intro waits for another day. */
let suppressed = false

const read = () => readStored(KEY)
const write = (state: 'pending' | 'seen') => writeStored(KEY, state)

/** Whether this player is one to be shown around, and has it noted. */
async function isDue(isEligible: () => boolean | Promise<boolean>): Promise<boolean> {
  if (replaysOneTimePrompts() || read() === 'pending') return true
  if (read() === 'seen') return false
  const eligible = await Promise.resolve()
    .then(isEligible)
    .catch(() => false)
  if (!eligible || read() !== undefined) return false
  write('pending')
  return true
}

/** Shows a new player around the desktop app, once, and never over a game. */
export async function maybeShowDesktopIntro(
  isEligible: () => boolean | Promise<boolean>,
  isInGame: () => boolean | Promise<boolean>,
) {
  if (!(await isDue(isEligible)) || suppressed) return
  const inGame = await Promise.resolve()
    .then(isInGame)
    .catch(() => false)
  if (inGame) suppressed = true
  if (suppressed) return
  open.value = true
  noteGreeting(KEY)
}

export function suppressDesktopIntro() {
  suppressed = true
  open.value = false
}

export function replayDesktopIntro() {
  open.value = true
}

export function finishDesktopIntro() {
  write('seen')
  open.value = false
}

export const useDesktopIntro = () => ({ open: readonly(open) })
