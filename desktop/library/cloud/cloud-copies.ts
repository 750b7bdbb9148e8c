import { existsSync } from 'node:fs'
import { defined } from '../../../shared/defined.ts'
import {
  ALREADY_SENDING,
  FILE_NOT_FOUND,
  type LibraryClip,
  type ScreenshotRecord,
  type UploadResult,
} from '../../../shared/records/library.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { createTurns } from '../../../shared/turns.ts'
import { hashFile } from '../../files/hash-file.ts'
import { failed, notSignedIn } from '../../service/service-api.ts'
import type { CloudCopies, LocalCore } from '../library-core.ts'
import { postKey } from './clip-transfers.ts'
import { createClipUpload, type ClipUploadParts } from './clip-upload.ts'
import type { CloudCopyAnswer, CloudRow } from './cloud-records.ts'
import { createLinkSearch } from './link-search.ts'
import { manifestText } from './manifest-text.ts'
import { createOwedCopies } from './owed-copies.ts'

/** The copies of the player's clips in the cloud library: one a clip, kept as the clip is. */
export interface ClipCloud extends CloudCopies {
  uploadClip(id: string): Promise<UploadResult>
  /** The same for automatic clips, which are sent without the player asking. */
  importClip(id: string): Promise<UploadResult>
  /** Makes sure that the clip's copy is there and as the clip is now, with its manifest. */
  settle(id: string): Promise<UploadResult>
  /** Like `settle`, but first waits for an upload that is under way. */
  settleAfterUpload(id: string): Promise<UploadResult>
  /** The id of the copy, for a post to refer to. Undefined while the copy is older than the clip. */
  currentCopyOf(clip: LibraryClip): Promise<string | undefined>
  findCopy(id: string): Promise<CloudCopyAnswer>
  forgetCopy(clip: LibraryClip): Promise<void>
  linkKnownCopies(rows: readonly CloudRow[]): Promise<void>
  /** Ends when the running search for links has ended. */
  healed(): Promise<void>
  /** To be called when the player has signed in, or has a new token: repeats what the service refused without it. */
  sessionAvailable(): Promise<void>
}

const UNKNOWN: CloudCopyAnswer = { cloudClipId: null, checked: false }

const unwatched = (task: Promise<unknown>) =>
  void task.catch((error: unknown) => console.warn('[media] the cloud copies could not be kept up to date', error))

export function createClipCloud(
  core: LocalCore,
  parts: Omit<ClipUploadParts, 'onOutdated'> & {
    isSignedIn: () => boolean
    listScreenshots: () => Promise<readonly ScreenshotRecord[]>
  },
): ClipCloud {
  const { access, clips, ledger, manifests } = core
  const { isSignedIn, listScreenshots, records, transfers } = parts
  const upload = createClipUpload(core, { ...parts, onOutdated: () => void owed.replaceAll() })
  const owed = createOwedCopies(core, upload)
  const linkKnownCopies = createLinkSearch(core, records, listScreenshots)
  const running = createSharedTasks<UploadResult>()
  /** The automatic clips that this run of the program has sent. Older ones don't matter any more. */
  const imported = new Set<string>()
  const manifestSyncs = createTurns()
  let healing: Promise<void> | undefined
  /** Tells whether the last search was answered, and made for the present account. */
  let isHealed: (() => boolean) | undefined
  /** The clips and screenshots that had no copy when the last search began. */
  let searched: ReadonlySet<string> = new Set()

  /** The record with the cloud clip that the ledger knows. */
  function linked(clip: LibraryClip): LibraryClip {
    const cloudClipId = ledger.linkOf(clip.filePath)?.cloudClipId
    if (cloudClipId === clip.cloudClipId) return clip
    return clips.update(clip.id, { cloudClipId }) ?? clip
  }

  async function uploadOrReplace(id: string): Promise<UploadResult> {
    const found = clips.find(id)
    if (!found) return failed(FILE_NOT_FOUND)
    const isSameAccount = ledger.watchAccount()
    const clip = linked(found)
    if (clip.cloudClipId && (await owed.isOwed(clip))) {
      const result = await owed.replaceOne(clip)
      if (result.ok || clips.find(id)?.cloudClipId) return result
    }
    return isSameAccount() ? upload(id) : notSignedIn()
  }

  const uploadClip = (id: string) => running.share(id, () => uploadOrReplace(id))

  async function sendManifest({ filePath }: LibraryClip) {
    const link = ledger.linkOf(filePath)
    const manifest = manifests.read(filePath)
    // If an upload is still to come, that will send the manifest, too.
    if (!link || link.staleSince !== undefined || !manifest) return true
    const text = manifestText(manifest)
    if (text === undefined) return false
    const isSaved = await records.setManifest(link.cloudClipId, text)
    if (!isSaved) console.warn('[media] cloud manifest not updated')
    return isSaved
  }

  const syncManifest = (clip: LibraryClip) => manifestSyncs.take(clip.filePath, () => sendManifest(clip))

  async function settle(id: string): Promise<UploadResult> {
    const found = clips.find(id)
    if (!found) return failed(FILE_NOT_FOUND)
    if (running.has(id)) return failed(ALREADY_SENDING)
    const clip = linked(found)
    const { cloudClipId } = clip
    const isCurrent = cloudClipId && !(await owed.isOwed(clip))
    const result = isCurrent ? { ok: true, status: 200, cloudClipId } : await uploadClip(id)
    if (!result.ok) return result
    if (await owed.isOwed(clip)) return settle(id) // it has changed once more on the way
    if (!(await syncManifest(clip))) return failed('manifest not saved')
    return defined({ ...result, cloudLinkedAt: ledger.linkOf(clip.filePath)?.linkedAt })
  }

  async function forgetCopy({ id, filePath }: LibraryClip) {
    isHealed = undefined // the same bytes may be there under another id
    await ledger.unlink(filePath)
    clips.update(id, { cloudClipId: undefined })
  }

  async function findByContent(clip: LibraryClip): Promise<CloudCopyAnswer> {
    const { filePath, id } = clip
    if (!(await access.isAllowed(filePath)) || !existsSync(filePath)) return UNKNOWN
    const isSameAccount = ledger.watchAccount()
    const answer = await records.findByHash(await transfers.withFile(clip, (file) => hashFile(file)))
    if (answer.cloudClipId && isSameAccount()) {
      await ledger.link(filePath, answer.cloudClipId)
      clips.update(id, { cloudClipId: answer.cloudClipId })
      core.changed()
    }
    return answer
  }

  async function findCopy(id: string): Promise<CloudCopyAnswer> {
    const found = clips.find(id)
    if (!found) return UNKNOWN
    const clip = linked(found)
    if (clip.cloudClipId) {
      if ((await owed.isOwed(clip)) && !(await owed.replaceOne(clip)).ok) return UNKNOWN
      const answer = await records.find(clip.cloudClipId)
      if (answer.cloudClipId || !answer.checked) return answer
      await forgetCopy(clip)
    }
    return findByContent(clip).catch((error: unknown) => {
      console.warn('[media] a clip’s copy in the cloud could not be looked for', error)
      return UNKNOWN
    })
  }

  const withoutCopy = async () =>
    [...clips.all.filter(({ muted }) => !muted), ...(await listScreenshots())]
      .filter(({ cloudClipId }) => !cloudClipId)
      .map(({ filePath, fileSize }) => `${fileSize} ${filePath}`)

  /** Reading the whole cloud library takes many requests, so it is read again only for files that are new or changed. */
  async function searchLinks() {
    const unlinked = await withoutCopy()
    if (isHealed?.() && unlinked.every((file) => searched.has(file))) return
    const isSameAccount = ledger.watchAccount()
    const { rows, refused } = await records.list()
    isHealed = () => !refused && isSameAccount()
    searched = new Set(unlinked)
    if (isSameAccount()) await linkKnownCopies(rows)
    if (!isSameAccount()) isHealed = undefined // else the search would not go on once the player is back
  }

  function heal() {
    if (!isSignedIn()) return
    healing ??= searchLinks().finally(() => (healing = undefined))
    unwatched(healing.then(owed.replaceAll))
  }
  const healed = async () => healing?.catch(() => {})

  function claimed(id: string) {
    imported.delete(id)
    return id
  }

  return {
    uploadClip: (id) => uploadClip(claimed(id)),
    importClip(id) {
      if (!running.has(id) && !ledger.linkOf(clips.find(id)?.filePath ?? '')) imported.add(id)
      return uploadClip(id)
    },
    isImported: (id) => imported.has(id),
    settle: (id) => settle(claimed(id)),
    async settleAfterUpload(id) {
      const isSameAccount = ledger.watchAccount()
      if (running.has(id)) await uploadClip(id)
      return isSameAccount() ? settle(id) : notSignedIn()
    },
    async currentCopyOf(clip) {
      const { cloudClipId } = linked(clip)
      claimed(clip.id)
      return (await owed.isOwed(clip)) ? undefined : cloudClipId
    },
    findCopy,
    forgetCopy,
    linkKnownCopies,
    async rewritten({ id, filePath }) {
      await ledger.markStale(filePath)
      transfers.restartOutdated(id)
    },
    isSending: (id) => [id, postKey(id)].some(transfers.isRunning),
    cancelTransfer: (id) => [id, postKey(id)].forEach(transfers.cancel),
    replaceStale: () => unwatched(owed.replaceAll()),
    setTitle: (cloudClipId, title) =>
      unwatched(
        records.setTitle(cloudClipId, title).then((ok) => ok || console.warn('[media] cloud title not updated')),
      ),
    setGame: (cloudClipId, game) =>
      unwatched(records.setGame(cloudClipId, game).then((ok) => ok || console.warn('[media] cloud game not updated'))),
    syncManifest: (clip) => unwatched(syncManifest(clip)),
    heal,
    healed,
    async sessionAvailable() {
      await healed()
      if (isHealed?.()) unwatched(owed.replaceAll())
      else heal()
    },
  }
}
