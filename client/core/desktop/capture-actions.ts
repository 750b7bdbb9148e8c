import type { PageApi } from '../../../shared/bridge/define.ts'
import type { CaptureAction, telemetry } from '../../../shared/bridge/shell.ts'
import { createNews } from '../../../shared/news.ts'

const actions = createNews<CaptureAction>((error) => console.warn('A listener of capture actions failed:', error))
let drained: Promise<void> = Promise.resolve()
let hasFirstLaunch = false

/** Listens to every capture, play session and first launch that the desktop reports. */
export const onTelemetry = actions.listen

export function handleDesktopTelemetry(action: CaptureAction) {
  if (action.action === 'first_launch') hasFirstLaunch = true
  actions.tell(action)
}

/** Joins the desktop's reports, those from before the page was ready first. */
export function attachDesktopTelemetry(source: PageApi<typeof telemetry> | undefined): () => void {
  if (!source) return () => {}
  const stop = source.onCaptureAction(handleDesktopTelemetry)
  drained = source.drainCaptureActions().then(
    (earlier) => earlier.forEach(handleDesktopTelemetry),
    () => {},
  )
  return stop
}

/** Whether the desktop reported that it was started for the first time. */
export async function isFirstLaunch(): Promise<boolean> {
  await drained
  return hasFirstLaunch
}
