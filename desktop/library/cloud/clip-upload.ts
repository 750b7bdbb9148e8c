/*
 * Sends a clip's file into the cloud library with its details and up to two companion files, then
 * links the clip to its copy in the ledger. The returned function hands the work to the clip
 * transfers, which supply the file to send and a signal for cancelling. A clip whose linked copy
 * is stale goes up as a replacement for that copy, any other as a new one. If the clip changed on
 * the way, its new link is marked stale and the caller is told, so that another upload can follow.
 */
import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import { clipTypeOf } from '../../../shared/content-types.ts'
import { defined } from '../../../shared/defined.ts'
import { clampTitle } from '../../../shared/moments.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip, UploadResult } from '../../../shared/records/library.ts'
import { renderedSuffixOf } from '../../../shared/rendered-names.ts'
import { hashFile } from '../../files/hash-file.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { cleanTakeDetails } from '../../media/camera/camera-free-take.ts'
import type { OnSent } from '../../service/send-file.ts'
import { isOwn, UNTITLED, type LibraryCore } from '../library-core.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { MAX_CLOUD_BYTES, sizeOf, type ClipTransfers, type Transfer } from './clip-transfers.ts'
import type { CloudLink } from './cloud-ledger.ts'
import type { CloudRecords } from './cloud-records.ts'
import type { CloudUploads, Companion } from './cloud-upload.ts'
import { manifestText } from './manifest-text.ts'

export interface ClipUploadParts {
  originals: KeptOriginals
  records: CloudRecords
  transfers: ClipTransfers
  uploads: CloudUploads
  onProgress: (id: string) => OnSent
  /** A clip has changed while it was sent. */
  onOutdated: () => void
}

export const gameNameOf = ({ game }: { game: string }) => clampTitle(game)

/**
 * The source is looked at before the manifest, so a clip from a VOD stays one whatever its
 * manifest says. A clip without a manifest counts as a desktop upload.
 */
function originOf({ sourceId }: LibraryClip, manifest: ClipManifest | undefined) {
  if (sourceId === 'vod') return 'STREAM_VOD'
  return manifest?.capture.origin === 'auto' ? 'AUTO_CAPTURE' : 'DESKTOP_UPLOAD'
}

/**
 * A failed hash doesn't stop the upload, which then goes without one. A cancelled one is not worth
 * a warning.
 */
export const hashForUpload = (file: string, signal?: AbortSignal) =>
  hashFile(file, signal).catch((error: unknown) => {
    if (!signal?.aborted) console.warn('[media] could not hash the clip before upload', error)
    return undefined
  })

/**
 * The file's existence is checked first, as reading the size of a missing file would throw. A file
 * of exactly the maximum size still passes.
 */
const isSendable = async (file: string) => existsSync(file) && (await sizeOf(file)) <= MAX_CLOUD_BYTES

/** Sends clips into the cloud library and keeps what became of it in the ledger. */
export function createClipUpload(
  core: Pick<LibraryCore, 'cameraTracks' | 'changed' | 'clips' | 'index' | 'ledger' | 'manifests'>,
  parts: ClipUploadParts,
) {
  const { cameraTracks, clips, index, ledger, manifests } = core
  const { originals, records, transfers, uploads, onProgress, onOutdated } = parts

  /** Empty while the player has not named the clip. */
  function cloudTitle(clip: LibraryClip) {
    // The index is asked too, because a player may have typed the very words of the default title.
    // Such a title is stored there and counts as a name.
    const isUnnamed = isOwn(clip) && clip.title === UNTITLED && !index.read(clip.filePath)?.title
    return isUnnamed ? '' : clampTitle(clip.title)
  }

  async function cleanTake({ clip, signal, silentCopyOf }: Transfer): Promise<Companion | undefined> {
    const original = originals.cameraFreeOf(clip)
    if (!original || !(await isSendable(original.file))) return undefined
    const { audioStripped = false, cameraLayout: layout, micGainDelta, window } = original.record
    // A muted clip must not give away its sound through its companion. If no silent copy can be
    // made, the take is left out and the clip itself still goes up.
    const filePath = clip.muted ? await silentCopyOf(original.file).catch(() => undefined) : original.file
    if (!filePath) return undefined
    const durationSec = await readDuration(original.file)
    const details = cleanTakeDetails({ file: filePath, window, layout, micGainDelta }, audioStripped, durationSec)
    return { kind: 'CLEAN_TAKE', filePath, contentHash: await hashForUpload(filePath, signal), details }
  }

  async function companionsOf(transfer: Transfer, manifest: ClipManifest | undefined): Promise<Companion[]> {
    const track = manifest?.tracks.facecam?.file
    // The path comes from the manifest, so it is used only if it is one of the camera tracks kept
    // here. Without a track no clean take is sent either.
    if (!track || !cameraTracks.holds(track) || !(await isSendable(track))) return []
    const camera: Companion = {
      kind: 'CAMERA_TRACK',
      filePath: track,
      contentHash: await hashForUpload(track, transfer.signal),
    }
    const take = await cleanTake(transfer)
    return take ? [camera, take] : [camera]
  }

  /** What the player has changed while the clip was on its way. */
  async function catchUp(sent: LibraryClip, cloudClipId: string) {
    // The clip may have been removed in the meantime. Otherwise its title and game are compared
    // with those that were sent: a clip sent unnamed and since called "Ace" gets that title now.
    const clip = clips.find(sent.id)
    if (!clip) return
    const title = cloudTitle(clip)
    if (title !== cloudTitle(sent) && !(await records.setTitle(cloudClipId, title)))
      console.warn('[media] cloud title not updated')
    if (clip.game !== sent.game) await records.setGame(cloudClipId, gameNameOf(clip))
  }

  async function link({ clip: sent, isOutdated }: Transfer, cloudClipId: string, owed: CloudLink | undefined) {
    const { id, filePath } = sent
    await ledger.link(filePath, cloudClipId, owed?.staleSince)
    clips.update(id, { cloudClipId })
    // Asked after the link is written, so that an edit made during that write is noticed as well.
    // The caller hears of it last, when the ledger already holds both the link and its stale mark.
    const mustFollow = isOutdated()
    if (mustFollow) await ledger.markStale(filePath)
    // Not awaited, so a slow or failed change of title doesn't hold up the answer to an upload
    // that has succeeded.
    if (owed) core.changed()
    else void catchUp(sent, cloudClipId)
    if (mustFollow) onOutdated()
  }

  async function forget({ id, filePath }: LibraryClip) {
    await ledger.unlink(filePath)
    clips.update(id, { cloudClipId: undefined })
    core.changed()
  }

  /** Takes the place of the copy that the clip has, if that is older. */
  async function send(transfer: Transfer): Promise<UploadResult> {
    const { clip, file, signal } = transfer
    const { id, filePath, capturedAt, durationSec = 0, ugc } = clip
    // Must be taken before the first await, or a change of account during hashing would go
    // unnoticed.
    const isSameAccount = ledger.watchAccount()
    const known = ledger.linkOf(filePath)
    // A link without a stale mark is not owed anything, so this upload then names no copy to
    // replace.
    const owed = known?.staleSince === undefined ? undefined : known
    const manifest = manifests.read(filePath)
    // The hashes of the clip and its companions are awaited while this argument is built, so
    // nothing is sent before they are done. A replacement carries no title, and neither does an
    // unnamed clip, whose empty title becomes undefined.
    const result = await uploads.upload(
      {
        filePath: file,
        fileName: basename(filePath),
        contentType: clipTypeOf(filePath),
        contentHash: await hashForUpload(file, signal),
        durationSec,
        capturedAt,
        gameName: gameNameOf(clip),
        robloxUniverseId: ugc?.platformExperienceId,
        title: owed ? undefined : cloudTitle(clip) || undefined,
        manifest: manifest && manifestText(manifest),
        origin: originOf(clip, manifest),
        render: isOwn(clip) && renderedSuffixOf(filePath) !== undefined,
        replacesCloudClipId: owed?.cloudClipId,
        companions: await companionsOf(transfer, manifest),
      },
      { signal, onSent: onProgress(id) },
    )
    if (result.ok) {
      // After a change of account the result is still returned, but the new player's ledger gets
      // no link to the former player's copy.
      if (isSameAccount()) await link(transfer, result.cloudClipId, owed)
    } else if (!signal.aborted) {
      const { phase, status, message } = result
      console.warn('[media] cloud clip upload failed', { clipId: id, phase, status, message })
      // The service no longer lets this copy be replaced, so the link goes and the next upload
      // starts a new copy. The phase matters: a 403 during the transfer concerns the upload
      // address and leaves the link alone.
      if (owed && phase === 'presign' && (status === 403 || status === 404)) await forget(clip)
    }
    return defined(result)
  }

  // Without a key of its own the transfer runs under the clip's id, which is how restartOutdated
  // finds it after an edit. Posts use another key and are not restarted that way.
  return (clipId: string): Promise<UploadResult> => transfers.run(clipId, MAX_CLOUD_BYTES, send)
}
