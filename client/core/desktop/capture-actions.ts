import type { PageApi } from '../../../shared/bridge/define.ts'
import type { CaptureAction, telemetry } from '../../../shared/bridge/shell.ts'

type Listener = (action: CaptureAction) => void

const listeners = new Set<Listener>()
let drained: Promise<void> = Promise.resolve()
let hasFirstLaunch = false

/** Listens to every capture, play session and first launch that the desktop reports. */
export function onTelemetry(listener: Listener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function handleDesktopTelemetry(action: CaptureAction) {
  if (action.action === 'first_launch') hasFirstLaunch = true
  for (const listener of listeners) {
    try {
      listener(action)
    } catch (error) {
      console.warn('A listener of capture actions failed:', error)
    }
  }
}

/** Joins the desktop's reports, those from before the page was ready first. */
export function attachDesktopTelemetry(source: PageApi<typeof telemetry> | undefined): () => void {
  if (!source) return () => {}
  const stop = source.onCaptureAction(handleDesktopTelemetry)
  drained = source.drainCaptureActions().then(
    (actions) => actions.forEach(handleDesktopTelemetry),
    () => {},
  )
  return stop
}

/** Whether the desktop reported that it was started for the first time. */
export async function isFirstLaunch(): Promise<boolean> {
  await drained
  return hasFirstLaunch
}
