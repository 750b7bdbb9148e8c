/*
 * Builds links to shared records from the configured base. Each builder names a kind and an id,
 * and `linkTo` joins them to the base, which is read anew each time.
 */
import { useConfig } from '../../core/config.ts'

/** Where links lead that players hand to each other. */
export const shortLinkBase = () => useConfig().links.shortLinks.replace(/\/+$/, '')

/**
 * Only the id is encoded: a kind such as `games/external` keeps its slash.
 */
const linkTo = (kind: string, id: string) => `${shortLinkBase()}/${kind}/${encodeURIComponent(id)}`

/**
 * With `||`, an empty slug gives way to the id just as null does.
 */
export const postShareLink = ({ slug, postId }: { slug?: string | null; postId: string }) =>
  linkTo('posts', slug || postId)
export const reviewShareLink = ({ slug, ratingId }: { slug?: string | null; ratingId: string }) =>
  linkTo('reviews', slug || ratingId)
export const playlistShareLink = (playlistId: string) => linkTo('playlists', playlistId)
export const gameShareLink = (externalGameId: string) => linkTo('games/external', externalGameId)
export const sharedClipLink = (shareToken: string) => linkTo('clips/shared', shareToken)
export const resourceShareLink = ({ slug, id }: { slug?: string | null; id: string }) => linkTo('resources', slug || id)
export const careerShareLink = (id: string) => linkTo('careers', id)
export const activityShareLink = ({ slug, id }: { slug?: string | null; id: string }) =>
  linkTo('activities', slug || id)
