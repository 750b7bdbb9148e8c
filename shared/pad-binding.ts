import { z } from 'zod'

/** Every button of a controller. A binding names its buttons in this order. */
export const PAD_BUTTONS = [
  'leftshoulder',
  'rightshoulder',
  'lefttrigger',
  'righttrigger',
  'back',
  'start',
  'guide',
  'misc1',
  'touchpad',
  'right_paddle1',
  'left_paddle1',
  'right_paddle2',
  'left_paddle2',
  'leftstick',
  'rightstick',
  'dpad_up',
  'dpad_down',
  'dpad_left',
  'dpad_right',
  'south',
  'east',
  'west',
  'north',
  'misc2',
  'misc3',
  'misc4',
  'misc5',
  'misc6',
] as const
export type PadButton = (typeof PAD_BUTTONS)[number]

const inOrder = (buttons: readonly PadButton[]) =>
  buttons.join() === PAD_BUTTONS.filter((button) => buttons.includes(button)).join()

/** One to three buttons, pressed together or held. */
export const padBinding = z.object({
  buttons: z.array(z.enum(PAD_BUTTONS)).min(1).max(3).refine(inOrder),
  holdMs: z.literal([0, 600]),
  family: z.enum(['xbox', 'playstation', 'nintendo']).exactOptional(),
})
export type PadBinding = z.infer<typeof padBinding>
