/*
 * Turns a stored clip into what the API answers, once for its owner and once for those who have
 * its link. Both replace stored paths with addresses from `files`. The view for others leaves out
 * the clip's id, status, size and link token.
 */
import { experienceView } from '../games/views.ts'
import type { Service } from '../topics.ts'
import { isPhonePhoto } from './for-others.ts'
import type { CloudClip } from './records.ts'

/** A clip as its owner sees it. */
export function clipView({ files, people }: Pick<Service, 'files' | 'people'>, clip: CloudClip) {
  const { file, poster, filmstrip, ugc, sharedBy } = clip
  // For a phone photo that has a copy, the owner is shown the copy. The size and hash below still
  // describe the stored file.
  const shown = isPhonePhoto(clip) && clip.copy ? clip.copy.file : file
  // A poster with the same path as the file follows it to the copy; any other poster keeps its own
  // address.
  return {
    cloudClipId: clip.cloudClipId,
    clipUrl: files.address(shown),
    posterUrl: poster && files.address(poster === file ? shown : poster),
    filmstripUrl: filmstrip && files.address(filmstrip),
    title: clip.title,
    gameName: clip.gameName,
    ugc: ugc && experienceView(files, ugc),
    manifest: clip.manifest,
    durationSec: clip.durationSec,
    capturedAt: clip.capturedAt,
    createdAt: clip.createdAt,
    sizeBytes: clip.sizeBytes,
    origin: clip.origin,
    status: clip.status,
    mediaKind: clip.mediaKind,
    safetyStatus: clip.safetyStatus,
    render: clip.render,
    postId: clip.postId,
    pinned: clip.pinned,
    contentHash: clip.contentHash,
    sharedByDisplayName: people.card(sharedBy)?.displayName,
    shareToken: clip.shareToken,
  }
}

/** A clip as everybody with its link sees it. */
export function sharedClipView({ files, people }: Pick<Service, 'files' | 'people'>, clip: CloudClip) {
  // Uses the file as it stands, without looking for a copy, so the caller must pass the clip
  // through `clipForOthers` first, as the link route does.
  const { mediaKind, title, gameName, capturedAt, durationSec, file, poster, ownerId } = clip
  const { displayName, profilePictureLink } = people.ownerCard(ownerId)
  return {
    mediaKind,
    title,
    gameName,
    capturedAt,
    durationSec,
    clipUrl: files.address(file),
    posterUrl: poster && files.address(poster),
    ownerDisplayName: displayName,
    ownerProfilePictureLink: profilePictureLink,
  }
}
