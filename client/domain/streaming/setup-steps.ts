/*
 * Works out the steps of the streamer setup and moves between them. The Twitch step drops out once
 * the markers scope is granted, so a step that was valid before may be missing from a newer list.
 */
import type { TwitchStatus } from '../integrations/integrations-api.ts'

/** What a streamer sets up, one after the other. */
export type SetupStep = 'twitch' | 'obs' | 'capture' | 'done'

type Steps = readonly SetupStep[]

export const streamerSetupSteps = (twitch?: TwitchStatus | null): Steps =>
  twitch?.markersScopeGranted ? ['obs', 'capture', 'done'] : ['twitch', 'obs', 'capture', 'done']

export const firstSetupStep = (steps: Steps): SetupStep => steps[0] ?? 'obs'

const neighbour = (steps: Steps, step: SetupStep, distance: 1 | -1) => {
  const at = steps.indexOf(step)
  // An unknown step has index -1, and its next would wrongly be index 0. Past either end the
  // lookup gives undefined.
  return at < 0 ? undefined : steps[at + distance]
}
export const nextSetupStep = (steps: Steps, step: SetupStep) => neighbour(steps, step, 1)
export const previousSetupStep = (steps: Steps, step: SetupStep) => neighbour(steps, step, -1)

export const keepSetupStep = (steps: Steps, wanted: SetupStep) =>
  steps.includes(wanted) ? wanted : firstSetupStep(steps)

export function twitchLinkAction(twitch?: TwitchStatus | null): 'connect' | 'reconnect' | 'done' {
  if (!twitch?.linked) return 'connect'
  return twitch.markersScopeGranted ? 'done' : 'reconnect'
}
