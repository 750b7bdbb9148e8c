import { existsSync } from 'node:fs'
import { defined } from '../../../shared/defined.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { hashFile } from '../../files/hash-file.ts'
import type { LibraryCore } from '../library-core.ts'
import { gameNameOf } from './clip-upload.ts'
import type { CloudRecords, CloudRow } from './cloud-records.ts'

export const SHARED_ORIGIN = 'SHARE_CONNECT'

/**
 * Finds the copies in the cloud that have the same bytes as a clip, and links them. Needed after a new installation,
 * for instance.
 */
export function createLinkSearch(
  { changed, clips, ledger }: Pick<LibraryCore, 'changed' | 'clips' | 'ledger'>,
  records: CloudRecords,
) {
  /** Tells the service what only this machine knows of the clip. */
  function offerCaptureFacts({ capturedAt, durationSec = 0, ugc, ...clip }: LibraryClip, row: CloudRow) {
    const facts = defined({
      capturedAt: row.capturedAt ? undefined : capturedAt,
      durationSec: row.durationSec || durationSec <= 0 ? undefined : durationSec,
      gameName: row.gameName ? undefined : gameNameOf(clip),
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
    let hasFound = false
    for (const clip of clips.all) {
      const { id, filePath, fileSize, muted } = clip
      // A muted clip's copy has other bytes than its file.
      if (linked.has(id) || muted || !sizes.has(fileSize) || !existsSync(filePath)) continue
      const hash = await hashFile(filePath).catch(() => undefined)
      const row = candidates.find(({ contentHash }) => contentHash === hash)
      if (!isSameAccount()) return
      if (!row) continue
      candidates = candidates.filter((other) => other !== row)
      await ledger.link(filePath, row.cloudClipId)
      clips.update(id, { cloudClipId: row.cloudClipId })
      offerCaptureFacts(clip, row)
      hasFound = true
    }
    if (hasFound) changed()
  }
}
