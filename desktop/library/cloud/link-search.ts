import { existsSync } from 'node:fs'
import { defined } from '../../../shared/defined.ts'
import type { LibraryClip, ScreenshotRecord } from '../../../shared/records/library.ts'
import { hashFile } from '../../files/hash-file.ts'
import type { LibraryCore } from '../library-core.ts'
import { gameNameOf } from './clip-upload.ts'
import type { CloudRecords, CloudRow } from './cloud-records.ts'

export const SHARED_ORIGIN = 'SHARE_CONNECT'

type CaptureFacts = Pick<LibraryClip, 'capturedAt' | 'durationSec' | 'game' | 'ugc'>

/**
 * Finds the copies in the cloud that have the same bytes as a clip or screenshot, and links them. Needed after a new
 * installation, for instance.
 */
export function createLinkSearch(
  { changed, clips, ledger }: Pick<LibraryCore, 'changed' | 'clips' | 'ledger'>,
  records: CloudRecords,
  listScreenshots: () => Promise<readonly ScreenshotRecord[]>,
) {
  /** Tells the service what only this machine knows of the capture. */
  function offerCaptureFacts({ capturedAt, durationSec = 0, ugc, game }: CaptureFacts, row: CloudRow) {
    const facts = defined({
      capturedAt: row.capturedAt ? undefined : capturedAt,
      durationSec: row.durationSec || durationSec <= 0 ? undefined : durationSec,
      gameName: row.gameName ? undefined : gameNameOf({ game }),
      robloxUniverseId: row.ugc ? undefined : ugc?.platformExperienceId,
    })
    if (Object.keys(facts).length > 0) void records.setCapture(row.cloudClipId, facts)
  }

  return async function linkKnownCopies(rows: readonly CloudRow[]): Promise<void> {
    // Right after a sign-in, the clips' records don't name this account's copies yet.
    const linked = ledger.match(clips.all)
    const linkedIds = new Set(linked.values())
    let candidates = rows.filter(
      ({ cloudClipId, origin, contentHash, sizeBytes }) =>
        origin !== SHARED_ORIGIN && contentHash && sizeBytes && !linkedIds.has(cloudClipId),
    )
    const sizes = new Set(candidates.map(({ sizeBytes }) => sizeBytes))
    const isSameAccount = ledger.watchAccount()
    const unlinked = [
      ...clips.all.filter(({ id, muted }) => !linked.has(id) && !muted), // a muted clip's copy has other bytes
      ...(await listScreenshots()).filter(({ cloudClipId }) => !cloudClipId),
    ]
    let hasFound = false
    for (const capture of unlinked) {
      const { id, kind, filePath, fileSize } = capture
      if (!sizes.has(fileSize) || !existsSync(filePath)) continue
      const hash = await hashFile(filePath).catch(() => undefined)
      const row = candidates.find(({ contentHash }) => contentHash === hash)
      if (!isSameAccount()) return
      if (!row) continue
      if (kind === 'clip') candidates = candidates.filter((other) => other !== row) // equal screenshots share theirs
      await ledger.link(filePath, row.cloudClipId)
      clips.update(id, { cloudClipId: row.cloudClipId })
      offerCaptureFacts(capture, row)
      hasFound = true
    }
    if (hasFound) changed()
  }
}
