/*
 * Keeps the list of connected controllers up to date from the messages of a supervised child
 * program, and passes button changes on to listeners. A message is looked up by its type, checked
 * against a schema and dropped if it doesn't fit. When the child ends, its controllers are removed
 * as if they had been unplugged. Whether buttons are wanted is remembered here, so that a
 * restarted child can be told again.
 */
import { z } from 'zod'
import type { ConnectedPad } from '../../../shared/bridge/hotkeys.ts'
import { createNews } from '../../../shared/news.ts'
import { PAD_BUTTONS, type PadButton } from '../../../shared/pad-binding.ts'
import type { InputReaderRequest } from '../../platform/input-protocol.ts'
import type { SidecarProgram } from '../../platform/sidecar-process.ts'
import { createSupervisedChild } from '../sidecar/supervised-child.ts'

/** The controllers of this machine and their buttons. */
export interface InputReader {
  start(): void
  stop(): void
  stopAndWait(timeoutMs?: number): Promise<void>
  /** Buttons are told only while somebody wants them. */
  setActive(active: boolean): void
  /** The program is missing, or has died too often. */
  isUnavailable(): boolean
  pads(): readonly ConnectedPad[]
  onButton(listener: (instance: number, button: PadButton, down: boolean) => void): () => void
  onPadRemoved(listener: (instance: number) => void): () => void
  onPadsChanged(listener: (pads: readonly ConnectedPad[]) => void): () => void
}

const nameOrUnknown = z
  .string()
  .catch('')
  .transform((text) => text || 'unknown')
/**
 * Only a real true counts; 1, "true" or a missing value becomes false without failing the message.
 */
const exactlyTrue = z
  .unknown()
  .optional()
  .transform((value) => value === true)
/**
 * Only a bad instance rejects the message, because the other fields have fallbacks. A controller
 * with odd details is therefore still listed.
 */
const padAdded = z.object({
  instance: z.int(),
  name: z.string().catch(''),
  padType: nameOrUnknown,
  connection: nameOrUnknown,
  hasMisc1: exactlyTrue,
  hasTouchpad: exactlyTrue,
  paddles: z.number().catch(0),
})
const padRemoved = z.object({ instance: z.int() })
const buttonChanged = z.object({ instance: z.number(), button: z.enum(PAD_BUTTONS), down: z.boolean() })

/**
 * Entries are split at commas before this test, so a value can't contain one.
 * SDL_JOYSTICK_HIDAPI=1 passes; an entry with a space inside or without a value is left out
 * silently.
 */
const HINT = /^SDL_JOYSTICK_[A-Z0-9_]+=\S+$/

/** Extra settings for the library that reads controllers, for models that it doesn't read well by itself. */
const hintArguments = () =>
  (process.env['KESTOVA_INPUT_HINTS'] ?? '')
    .split(',')
    .map((hint) => hint.trim())
    .flatMap((hint) => (HINT.test(hint) ? ['--hint', hint] : []))

export function createInputReader({ locate }: { locate: () => SidecarProgram }): InputReader {
  const pads = new Map<number, ConnectedPad>()
  const buttons = createNews<z.output<typeof buttonChanged>>()
  const removals = createNews<number>()
  const changes = createNews<readonly ConnectedPad[]>()
  let active = false
  let unavailable = false

  const allPads = () => [...pads.values()]
  const tellActive = () => child.send({ cmd: 'set-active', active } satisfies InputReaderRequest)

  // Deletes before telling, so listeners no longer find the controller in pads(). An unknown or
  // repeated instance tells nobody.
  function remove(instance: number) {
    if (pads.delete(instance)) removals.tell(instance)
  }

  const takeMessage: Readonly<Record<string, (message: Readonly<Record<string, unknown>>) => void>> = {
    ready: ({ sdl }) => console.log(`[input] reader ready (SDL ${String(sdl)})`),
    error: ({ message }) => console.warn(`[input] ${String(message)}`),
    'pad-added'(message) {
      const { data: pad } = padAdded.safeParse(message)
      if (!pad) return
      pads.set(pad.instance, pad)
      changes.tell(allPads())
    },
    'pad-removed'(message) {
      const { data } = padRemoved.safeParse(message)
      if (!data) return
      remove(data.instance)
      changes.tell(allPads())
    },
    button(message) {
      const { data } = buttonChanged.safeParse(message)
      if (data) buttons.tell(data)
    },
  }

  const child = createSupervisedChild({
    locate,
    extraArgs: hintArguments(),
    tag: '[input]',
    name: 'reader',
    consequences: {
      missing: 'controller bindings disabled',
      givenUp: 'controller bindings are off for this run',
    },
    onMessage(message) {
      const type = String(message['type'])
      // Object.hasOwn keeps a type such as "constructor" from reaching a function inherited from
      // Object.prototype. Unknown types are ignored.
      if (Object.hasOwn(takeMessage, type)) takeMessage[type]?.(message)
    },
    onStarted() {
      // A new process knows nothing of an earlier set-active, so without this buttons would stay
      // silent after a restart.
      if (active) tellActive()
    },
    onEnded() {
      // The keys are copied first because remove changes the map. Listeners hear of each lost
      // controller, then once of the empty list.
      const lost = [...pads.keys()]
      lost.forEach(remove)
      if (lost.length > 0) changes.tell([])
    },
    onUnavailable() {
      // Set before listeners are told, so that one which asks isUnavailable in reply gets the new
      // answer.
      unavailable = true
      changes.tell([])
    },
  })

  return {
    start() {
      // Cleared before the child starts, so a failure reported during the start isn't wiped out.
      unavailable = false
      child.start()
    },
    stop: child.stop,
    stopAndWait: child.stopAndWait,
    setActive(wanted) {
      if (wanted === active) return
      active = wanted
      tellActive()
    },
    isUnavailable: () => unavailable,
    pads: allPads,
    onButton: (listener) => buttons.listen(({ instance, button, down }) => listener(instance, button, down)),
    onPadRemoved: removals.listen,
    onPadsChanged: changes.listen,
  }
}
