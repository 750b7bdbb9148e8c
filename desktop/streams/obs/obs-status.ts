/*
 * Holds the current status of OBS and tells listeners when a patch alters it. The status is
 * replaced before they are told, so a listener that reads the board sees the new one.
 */
import type { ObsStatus } from '../../../shared/bridge/obs.ts'
import { type Patch, patched } from '../../../shared/defined.ts'
import { createNews, type Listen } from '../../../shared/news.ts'

/** What the page sees of OBS. Each part of the bridge keeps its own fields there. */
export interface ObsStatusBoard {
  readonly current: ObsStatus
  change(patch: Patch<ObsStatus>): void
  onChanged: Listen<ObsStatus>
}

export function createObsStatusBoard(): ObsStatusBoard {
  const changed = createNews<ObsStatus>()
  let current: ObsStatus = {
    state: 'disabled',
    host: '127.0.0.1',
    port: null,
    streaming: false,
    recording: false,
    recordingStartedByKestova: false,
    sessionClientId: null,
    credentialsStored: false,
  }
  return {
    get current() {
      // A getter, because `current` is assigned anew with each change.
      return current
    },
    change(patch) {
      // A patch that only repeats known values tells nobody.
      const isNews = Object.entries(patch).some(([field, value]) => current[field as keyof ObsStatus] !== value)
      if (!isNews) return
      current = patched(current, patch)
      changed.tell(current)
    },
    onChanged: changed.listen,
  }
}
