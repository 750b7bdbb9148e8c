import type { Store } from '../data/store.ts'
import { forbidden, notFound, Refusal } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import type { Player } from '../people/records.ts'
import { isPhonePhoto } from './for-others.ts'
import type { CloudClip } from './records.ts'
import { sampleClips } from './samples.ts'

/**
 * What the notes on all clips of a player, their manifests, may take together in the records. All that a player has sent
 * to friends may take as much again.
 */
const MOST_NOTES_BYTES = 100_000_000

const measured = new WeakMap<Partial<CloudClip>, number>()
/** In the records, some letters take six bytes. */
function notesBytesOf(clip: Partial<CloudClip>) {
  const bytes = measured.get(clip) ?? Buffer.byteLength(JSON.stringify(clip.manifest ?? ''))
  measured.set(clip, bytes)
  return bytes
}

export type Clips = ReturnType<typeof createClips>

interface ClipsOptions {
  store: Store
  files: Files
  contentReports: ContentReports
}

type Measured = Pick<CloudClip, 'sizeBytes'>

/** What a clip takes of the storage, together with its companions. */
export const bytesOf = ({ sizeBytes, companions }: Measured & { companions: readonly Measured[] }) =>
  companions.reduce((sum, companion) => sum + companion.sizeBytes, sizeBytes)

/**
 * The clips in players' cloud libraries. Only their owner can reach them, and for shared clips whoever has the link.
 */
export function createClips({ store, files, contentReports }: ClipsOptions) {
  const clips = store.table<CloudClip>('cloud-clips', ({ cloudClipId }) => cloudClipId, sampleClips)
  for (const { cloudClipId } of clips.filter(({ status }) => status === 'PROCESSING')) {
    // Clips that were being processed when the service stopped are never finished.
    clips.change(cloudClipId, { status: 'FAILED' })
  }

  /** Copies sent to others are taken down with the original. */
  const isTakenDown = ({ cloudClipId, sharedFrom = cloudClipId }: CloudClip) =>
    [cloudClipId, sharedFrom].some((id) => contentReports.isTakenDown('CLOUD_CLIP', id))

  function findOwn(player: Player, id: string) {
    const clip = clips.get(id)
    if (!clip || isTakenDown(clip)) throw notFound('clip')
    if (clip.ownerId !== player.userId) throw forbidden('This clip is not yours')
    return clip
  }

  /** Leaves the notes on a clip out if those on other clips of its owner, or of its sender, leave no room for them. */
  function withRoom<Noted extends Partial<CloudClip>>(clip: CloudClip, noted: Noted): Noted {
    if (!noted.manifest) return noted
    const { cloudClipId, ownerId, sharedBy } = clip
    const others = clips.filter((each) => each.cloudClipId !== cloudClipId)
    const fitsWith = (counted: readonly CloudClip[]) =>
      counted.reduce((sum, each) => sum + notesBytesOf(each), notesBytesOf(noted)) <= MOST_NOTES_BYTES
    const hasRoom =
      fitsWith(others.filter((each) => each.ownerId === ownerId)) &&
      (!sharedBy || fitsWith(others.filter((each) => each.sharedBy === sharedBy)))
    return hasRoom ? noted : { ...noted, manifest: undefined }
  }

  return {
    /** All clips of the player that need storage, including those that staff have taken down. */
    keptBy: (player: Player) => clips.filter(({ ownerId }) => ownerId === player.userId),
    /** Finds the clip whoever owns it. */
    get: (id: string) => clips.get(id),
    /** For moderation: finds a clip or a copy of it, whoever owns it. */
    findAny: (id: string) => clips.get(id) ?? clips.find(({ sharedFrom }) => sharedFrom === id),
    /** Pinned ones first, then newest first. */
    ownedBy: (player: Player) =>
      clips
        .filter((clip) => clip.ownerId === player.userId && !isTakenDown(clip))
        .toSorted((a, b) => Number(b.pinned) - Number(a.pinned) || b.createdAt.localeCompare(a.createdAt)),
    /** Finds the player's upload of a file. Copies of a friend's clip don't count. */
    findUploaded: (player: Player, contentHash: string) =>
      clips.find(
        (clip) =>
          clip.ownerId === player.userId &&
          clip.contentHash === contentHash &&
          clip.origin !== 'SHARE_CONNECT' &&
          !isTakenDown(clip),
      ),
    findOwn,
    /** For whatever cuts the clip or shows it to others. A part that isn't cut yet still has the file of the whole clip. */
    findFinished(player: Player, id: string) {
      const clip = findOwn(player, id)
      if (clip.status !== 'READY') throw new Refusal(409, 'NOT_READY', 'The clip is still being made')
      return clip
    },
    findByLink(token: string) {
      const clip = clips.find(({ shareToken }) => shareToken === token)
      if (!clip || isTakenDown(clip)) throw notFound('clip')
      return clip
    },

    madeFrom: (player: Player, uploadId: string) =>
      clips.find((clip) => clip.uploadId === uploadId && clip.ownerId === player.userId),
    add: (clip: CloudClip) => clips.put(withRoom(clip, clip)),
    /** If the clip has been deleted meanwhile, it isn't stored again. */
    change: (clip: CloudClip, fields: Partial<CloudClip>) =>
      clips.change(clip.cloudClipId, withRoom(clip, fields)) ?? { ...clip, ...fields },
    remove({ cloudClipId }: CloudClip) {
      clips.remove((each) => each.cloudClipId === cloudClipId)
    },
    forget({ userId }: Player) {
      clips.remove(({ ownerId }) => ownerId === userId)
    },
    /** After a post was deleted, its clips can be posted again. */
    releaseFrom(postId: string) {
      for (const clip of clips.filter((each) => each.postId === postId)) {
        clips.change(clip.cloudClipId, { postId: undefined })
      }
    },

    /** Phones' photos that nobody can see yet, because their copies are missing. */
    hiddenPhotos: () => clips.filter((clip) => isPhonePhoto(clip) && !clip.copy),
    /** All clips, for statistics. */
    forFigures: () => clips.all(),
    usedBytes: ({ userId }: Pick<Player, 'userId'>) =>
      clips.filter(({ ownerId }) => ownerId === userId).reduce((sum, clip) => sum + bytesOf(clip), 0),
    holdersOf: ({ cloudClipId }: CloudClip) =>
      clips.filter(({ sharedFrom }) => sharedFrom === cloudClipId).map(({ ownerId }) => ownerId),
    countShared: (fromId: string, toId: string) =>
      clips.filter(({ sharedBy, ownerId }) => sharedBy === fromId && ownerId === toId).length,
    showsFile: (name: string) =>
      clips.find(({ file, poster, filmstrip, copy, companions }) =>
        [file, poster, filmstrip, copy?.file, ...companions.map((each) => each.file)].includes(name),
      ) !== undefined,
    /** Sets the size and hash of sample clips once their files exist. */
    async measure() {
      for (const { cloudClipId, file } of clips.filter(({ sizeBytes }) => sizeBytes === 0)) {
        const sizeBytes = await files.sizeOf(file)
        if (sizeBytes) clips.change(cloudClipId, { sizeBytes, contentHash: await files.hashOf(file) })
      }
    },
  }
}
