/*
 * Passes events about streaming on to analytics, and lets the compiler tie each event name to its
 * properties.
 */
import { captureEvent } from '../../core/analytics/analytics.ts'

/** What players do around streaming and their stream recordings, with what goes along. */
interface DesktopEvents {
  desktop_streamer_prompt_answered: { choice: string }
  desktop_streamer_setup_step_completed: { step: string }
  /**
   * There is nothing to tell here, but callers still pass an empty object, as `properties` is not
   * optional.
   */
  desktop_streamer_setup_completed: Record<string, never>
  desktop_obs_connected: { source: string }
  desktop_twitch_reconnect_clicked: { source: string }
  desktop_vod_imported: { moments: number; segments: number; twitch: boolean }
  desktop_vod_opened: Readonly<Record<string, unknown>>
  desktop_export_clicked: Readonly<Record<string, unknown>>
  desktop_vod_moment_clicked: { source: string }
}

export const trackDesktopEvent = <Name extends keyof DesktopEvents>(name: Name, properties: DesktopEvents[Name]) =>
  captureEvent(name, properties)
