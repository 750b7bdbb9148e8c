/*
 * Turns what is known of OBS into advice: which way of connecting to offer, and what to do next.
 * Both functions depend on their arguments alone, and the order of their checks decides which
 * advice wins.
 */
import type { ObsDetection, ObsProblem, ObsStatus } from '../../../shared/bridge/obs.ts'

export type ObsSetupPath = 'connected' | 'guide' | 'unsupported' | 'not-installed' | 'one-click'

/** How OBS can be connected: by itself, with a guide, or not at all. */
export function obsSetupPath(
  detection: ObsDetection | null | undefined,
  state: ObsStatus['state'] | undefined,
): ObsSetupPath {
  if (state === 'connected') return 'connected'
  // Without a detection nothing is claimed about what is installed.
  if (!detection) return 'guide'
  if (!detection.obsInstalled) return detection.streamlabsInstalled ? 'unsupported' : 'not-installed'
  const { found, enabled, authRequired, passwordKnown } = detection.websocket
  // A password matters only where one is required: with `authRequired` true and neither
  // `passwordKnown` nor `credentialsStored`, even an enabled websocket leads to the guide.
  return found && enabled && (!authRequired || passwordKnown || detection.credentialsStored) ? 'one-click' : 'guide'
}

type ObsNextAction =
  | 'off'
  | 'connected'
  | 'connecting'
  | 'enterPassword'
  | 'installObs'
  | 'enableWebsocket'
  | 'restartObs'
  | 'openObs'

const remedies: Readonly<Record<ObsProblem, ObsNextAction>> = {
  'obs-not-found': 'installObs',
  'websocket-disabled': 'enableWebsocket',
  'password-required': 'enterPassword',
  'auth-failed': 'enterPassword',
  protocol: 'restartObs',
  'request-failed': 'restartObs',
  unreachable: 'openObs',
}

/** What the player does next about OBS; `desktop.settings.streaming.nextAction` has the words. */
export function obsStatusView(status: Pick<ObsStatus, 'state' | 'lastError'> | null | undefined): ObsNextAction {
  if (!status || status.state === 'disabled') return 'off'
  // Checked before `lastError`, so a problem that is still noted, such as `unreachable`, doesn't
  // show while connected.
  if (status.state === 'connected' || status.state === 'connecting') return status.state
  if (status.state === 'auth-failed') return 'enterPassword'
  return status.lastError ? remedies[status.lastError] : 'openObs'
}
