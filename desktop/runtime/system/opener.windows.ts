import koffi from 'koffi'
import { createProgramOpener, type OpenAddress } from './open-address.ts'

const ANY_PROCESS = 0xffffffff
/** As Windows describes a mouse that has moved by nothing. */
const NO_MOVE = Buffer.alloc(40)

const user32 = koffi.load('user32.dll')
const sendInput = user32.func('uint32_t SendInput(uint32_t count, const void* inputs, int bytes)')
const allowForeground = user32.func('bool AllowSetForegroundWindow(uint32_t process)')

const open = createProgramOpener('rundll32.exe', 'url.dll,FileProtocolHandler')

/**
 * Lets the browser come to the front, which Windows grants only to the program that had the last input, and to those
 * that it allows. The player's click went to the program that shows our pages, so this one makes an input of its own.
 */
export const openInFront: OpenAddress = (address) => {
  sendInput(1, NO_MOVE, NO_MOVE.length)
  allowForeground(ANY_PROCESS)
  return open(address)
}
