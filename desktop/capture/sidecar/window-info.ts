/*
 * Reads the sidecar's loosely typed replies into complete objects, and chooses what a picture is
 * taken of. The schemas replace a bad field on its own, so one wrong value does not cost the whole
 * reply. The choice of target compares the wanted game with the program in front.
 */
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import type { ForegroundInfo, Frame, GameWindowInfo, WindowInfo } from '../../platform/sidecar-protocol.ts'

// A field that is missing or of another type takes its empty value.
const text = z.string().catch('')
const number = z.number().catch(0)
/**
 * Anything but true itself counts as false, also 1, "true" and a missing field.
 */
const exactlyTrue = z
  .unknown()
  .optional()
  .transform((value) => value === true)
/**
 * Zero or a negative number becomes undefined, so a handle or pid of 0 reads as unknown.
 */
const positive = z.number().positive().optional().catch(undefined)

const windowInfo = z.object({
  processName: text,
  title: text,
  clientWidth: number,
  clientHeight: number,
  monitorDevice: text,
  monitorLeft: number,
  monitorTop: number,
  windowMonitorDevice: text,
  windowMonitorLeft: number,
  windowMonitorTop: number,
})
const foregroundInfo = windowInfo.extend({
  isGame: exactlyTrue,
  fullscreen: z.boolean().optional().catch(undefined),
  hwnd: positive,
  pid: positive,
  processPath: z.string().min(1).optional().catch(undefined),
})
const gameWindowInfo = windowInfo.extend({ found: exactlyTrue, fullscreen: exactlyTrue })
const frame = z.object({ width: number, height: number, pngBase64: text })

export const foregroundInfoOf = (reply: object): ForegroundInfo => defined(foregroundInfo.parse(reply))
export const gameWindowInfoOf = (reply: object): GameWindowInfo => gameWindowInfo.parse(reply)
export const frameOf = (reply: object): Frame => frame.parse(reply)

export interface WantedGame {
  pid?: number | undefined
  executable?: string | undefined
}
export type CaptureTarget = { kind: 'foreground' } | { kind: 'game'; pid?: number; executable?: string }

/** What to take a picture of. If the game is in front, the foreground is quicker to take. */
export function captureTargetFor(
  foreground: Pick<WindowInfo, 'processName'> | undefined,
  game: WantedGame | undefined,
): CaptureTarget {
  const pid = game?.pid && game.pid > 0 ? game.pid : undefined
  const executable = game?.executable || undefined
  if (pid === undefined && executable === undefined) return { kind: 'foreground' }
  // The name decides even when a pid is given: "Game.EXE" with pid 7 gives the foreground while
  // game.exe is in front. With a pid alone the target stays the game.
  if (isSameProgram(executable, foreground?.processName)) return { kind: 'foreground' }
  return { kind: 'game', ...defined({ pid, executable }) }
}
