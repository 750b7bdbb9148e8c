/*
 * Turns SDL2's controller events into messages for the host. Creating a reader sets the hints,
 * starts SDL and tells "ready"; after that nothing is read until the caller polls. Each poll
 * empties SDL's queue, opening and closing controllers as they come and go. Controllers are
 * tracked even while the reader is inactive; only button messages, triggers among them, are held
 * back then.
 */
import type { ConnectedPad } from '../../../shared/bridge/hotkeys.ts'
import type { PadButton } from '../../../shared/pad-binding.ts'
import type { InputReaderMessage } from '../input-protocol.ts'
import type { Sdl } from './sdl.ts'

const CONTROLLERS = 0x2000
/**
 * The size of SDL's event union; SDL_PollEvent writes into a buffer of this size, so a smaller one
 * would be overrun.
 */
const EVENT_BYTES = 56
/** A trigger counts as pressed from here on, and as released a little below, so that it does not flutter. */
const TRIGGER_DOWN = 16_000
/**
 * With 16000 and 12000, a trigger going 15000, 16000, 13000, 11999 is pressed at the second value
 * and released at the last.
 */
const TRIGGER_UP = 12_000
const WIRED = 4

const AXIS_MOVED = 0x650
const BUTTON_DOWN = 0x651
const BUTTON_UP = 0x652
const PAD_ADDED = 0x653
const PAD_REMOVED = 0x654

/** SDL's buttons in its own order; face buttons by their place, whatever is printed on them. */
const buttons: readonly PadButton[] = [
  'south',
  'east',
  'west',
  'north',
  'back',
  'guide',
  'start',
  'leftstick',
  'rightstick',
  'leftshoulder',
  'rightshoulder',
  'dpad_up',
  'dpad_down',
  'dpad_left',
  'dpad_right',
  'misc1',
  'right_paddle1',
  'left_paddle1',
  'right_paddle2',
  'left_paddle2',
  'touchpad',
]
/**
 * Keyed by SDL's axis number. The sticks, axes 0 to 3, are left out and so never reported.
 */
const triggers: Readonly<Record<number, PadButton>> = { 4: 'lefttrigger', 5: 'righttrigger' }
/**
 * The place in this list is SDL's number for the type, so the order must stay; a number past the
 * end becomes "unknown".
 */
const padTypes = [
  'unknown',
  'xbox360',
  'xboxone',
  'ps3',
  'ps4',
  'switchpro',
  'virtual',
  'ps5',
  'luna',
  'stadia',
  'shield',
  'joyconleft',
  'joyconright',
  'joyconpair',
]

export interface PadReader {
  /** Reports everything that happened since the last call. */
  poll(): void
  /**
   * Lets the caller poll less often while no controller is open.
   */
  hasPads(): boolean
  setActive(active: boolean): void
}

/** Reads the controllers of this machine. Throws when SDL cannot. */
export function createPadReader(
  sdl: Sdl,
  { hints = {}, tell }: { hints?: Readonly<Record<string, string>>; tell: (message: InputReaderMessage) => void },
): PadReader {
  const setHint = sdl('int SDL_SetHint(str, str)')
  const lastError = sdl('str SDL_GetError()')
  const pollEvent = sdl('int SDL_PollEvent(void*)')
  const openPad = sdl('void* SDL_GameControllerOpen(int)')
  const closePad = sdl('void SDL_GameControllerClose(void*)')
  const joystickOf = sdl('void* SDL_GameControllerGetJoystick(void*)')
  const instanceOf = sdl('int SDL_JoystickInstanceID(void*)')
  const nameOf = sdl('str SDL_GameControllerName(void*)')
  const typeOf = sdl('int SDL_GameControllerGetType(void*)')
  const powerOf = sdl('int SDL_JoystickCurrentPowerLevel(void*)')
  const hasButton = sdl('int SDL_GameControllerHasButton(void*, int)')
  const getVersion = sdl('void SDL_GetVersion(void*)')

  const standing = {
    // The game has the keyboard, never this process.
    SDL_JOYSTICK_ALLOW_BACKGROUND_EVENTS: '1',
    SDL_GAMECONTROLLER_USE_BUTTON_LABELS: '0',
    SDL_NO_SIGNAL_HANDLERS: '1',
  }
  // Hints go in before SDL_Init, which starts the controller drivers that read them. Given hints
  // come later in the spread and so replace standing ones of the same name.
  for (const [name, value] of Object.entries({ ...standing, ...hints })) setHint(name, value)
  if (sdl('int SDL_Init(uint32_t)')(CONTROLLERS) !== 0) throw new Error(`SDL cannot read controllers: ${lastError()}`)

  // SDL fills in three bytes, major, minor and patch, which join to a text such as "2.30.1".
  const version = Buffer.alloc(3)
  getVersion(version)
  tell({ type: 'ready', sdl: version.join('.') })

  // Open controllers by instance, the number that SDL keeps for a controller as long as it is
  // connected.
  const pads = new Map<number, unknown>()
  const pulled = new Set<string>()
  // One buffer serves all events; the next SDL_PollEvent overwrites it, so an event must be
  // handled before that.
  const event = Buffer.alloc(EVENT_BYTES)
  let active = false

  // Works because a button's place in the list is also its number in SDL.
  const has = (pad: unknown, button: PadButton) => hasButton(pad, buttons.indexOf(button)) === 1

  // An added event carries a device index, which shifts as controllers come and go. The other
  // events carry the instance, so that is looked up here and used from then on.
  function add(deviceIndex: number) {
    const pad: unknown = openPad(deviceIndex)
    if (!pad) return tell({ type: 'error', message: `a controller could not be opened: ${lastError()}` })
    const joystick: unknown = joystickOf(pad)
    const instance: number = instanceOf(joystick)
    if (pads.has(instance)) return
    pads.set(instance, pad)
    const power: number = powerOf(joystick)
    const paddles = buttons.filter((button) => button.includes('paddle') && has(pad, button)).length
    // Levels 0 to 3 are battery charges, hence wireless; 4 is wired, and -1 means that SDL does
    // not know.
    const details: ConnectedPad = {
      instance,
      name: nameOf(pad) ?? '',
      padType: padTypes[typeOf(pad)] ?? 'unknown',
      connection: power === WIRED ? 'wired' : power >= 0 ? 'wireless' : 'unknown',
      hasMisc1: has(pad, 'misc1'),
      hasTouchpad: has(pad, 'touchpad'),
      paddles,
    }
    tell({ type: 'pad-added', ...details })
  }

  function remove(instance: number) {
    if (!pads.has(instance)) return
    // The handle is closed before its entry goes, since the map holds the only reference to it.
    closePad(pads.get(instance))
    pads.delete(instance)
    tell({ type: 'pad-removed', instance })
  }

  function report(instance: number, button: PadButton | undefined, down: boolean) {
    // The button is undefined when SDL's number lies beyond the list.
    if (active && button) tell({ type: 'button', instance, button, down })
  }

  // Acts only when a threshold is crossed. The state is kept up to date while inactive too, so a
  // trigger pulled before activation later reports just its release.
  function moveTrigger(instance: number, button: PadButton | undefined, position: number) {
    const key = `${instance} ${button}`
    // For a pulled trigger, staying at 12000 or above changes nothing; for a free one, staying
    // below 16000 does not. Axes that are no triggers end here as well.
    if (!button || (pulled.has(key) ? position >= TRIGGER_UP : position < TRIGGER_DOWN)) return
    const down = !pulled.has(key)
    if (down) pulled.add(key)
    else pulled.delete(key)
    report(instance, button, down)
  }

  return {
    poll() {
      // SDL answers 0 once the queue is empty. Polling also makes SDL look for new input and
      // devices.
      while (pollEvent(event) === 1) {
        const kind = event.readUInt32LE(0)
        // The device or instance is at byte 8, the button or axis number at 12, and an axis's
        // position at 16, signed.
        const which = event.readInt32LE(8)
        if (kind === PAD_ADDED) add(which)
        else if (kind === PAD_REMOVED) remove(which)
        else if (kind === BUTTON_DOWN || kind === BUTTON_UP)
          report(which, buttons[event.readUInt8(12)], kind === BUTTON_DOWN)
        else if (kind === AXIS_MOVED) moveTrigger(which, triggers[event.readUInt8(12)], event.readInt16LE(16))
      }
    },
    hasPads: () => pads.size > 0,
    setActive(wanted) {
      // Buttons already held are not reported on activation; only later changes are.
      active = wanted
    },
  }
}
