import type { Service } from '../topics.ts'
import type { CloudClip } from './records.ts'

/** A clip as its owner receives it. */
export function clipView({ files, people }: Pick<Service, 'files' | 'people'>, clip: CloudClip) {
  const { ownerId, file, poster, filmstrip, copy, sharedBy, sharedFrom, companions, ...rest } = clip
  return {
    ...rest,
    clipUrl: files.address(file),
    posterUrl: poster && files.address(poster),
    filmstripUrl: filmstrip && files.address(filmstrip),
    sharedByDisplayName: people.card(sharedBy)?.displayName,
  }
}

/** The same for everybody who has its link. */
export function sharedClipView({ files, people }: Pick<Service, 'files' | 'people'>, clip: CloudClip) {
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
