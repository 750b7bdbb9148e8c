/*
 * Connects the handlers of the desktop side to the bridge, one family of calls at a time. Each
 * family's handlers pass through `listed` of the running work first, and the bridge gets what that
 * returns.
 */
import type { Family, Handlers } from '../../shared/bridge/define.ts'
import { gameState } from '../../shared/bridge/game-state.ts'
import { hotkeys } from '../../shared/bridge/hotkeys.ts'
import { families } from '../../shared/bridge/index.ts'
import { signIn } from '../../shared/bridge/sign-in.ts'
import { cmpAPI, overlayAPI } from '../../shared/bridge/small-windows.ts'
import type { BridgeHost } from '../runtime/runtime.ts'
import type { RunningWork } from './window/running-work.ts'

const everyFamily = { signIn, hotkeys, gameState, ...families, cmpAPI, overlayAPI }

/** Handlers for all that any page may ask. */
export type EveryHandler = {
  /**
   * Mapped from `everyFamily`, so a family added there without handlers fails the type check.
   */
  readonly [Name in keyof typeof everyFamily]: Handlers<(typeof everyFamily)[Name]>
}

export function answerPages(bridge: BridgeHost, { listed }: RunningWork, handlers: EveryHandler): void {
  const answers: Readonly<Record<string, Handlers<Family>>> = handlers
  for (const [name, family] of Object.entries<Family>(everyFamily)) {
    const own = answers[name]
    if (own) bridge.handle(family, listed(family, own))
  }
}
