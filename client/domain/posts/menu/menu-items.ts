/**
 * Turns facts about the player and the post into an ordered list of menu entries. The ids are
 * chosen first, and the destructive mark is then added from one fixed set, so it cannot differ
 * between players.
 */
export type PostMenuItemId =
  | 'editCaption'
  | 'copyLink'
  | 'deletePost'
  | 'hidePost'
  | 'follow'
  | 'unfollow'
  | 'reportPost'

export interface PostMenuItem {
  readonly id: PostMenuItemId
  readonly destructive: boolean
}

interface PostMenuFacts {
  isOwner: boolean
  isMember: boolean
  canReport: boolean
  /** The screen can hide posts. */
  isHideable: boolean
  /** Unknown until the follow state has loaded. */
  followsAuthor: boolean | undefined
}

const DESTRUCTIVE: ReadonlySet<PostMenuItemId> = new Set(['deletePost', 'reportPost'])

function idsFor(facts: PostMenuFacts): readonly PostMenuItemId[] {
  // Authors get a fixed menu, whatever the other facts say.
  if (facts.isOwner) return ['editCaption', 'copyLink', 'deletePost']
  const ids: PostMenuItemId[] = []
  if (facts.isMember && facts.isHideable) ids.push('hidePost')
  // While the follow state is unknown, neither entry is offered, rather than one that may be
  // wrong.
  if (facts.isMember && facts.followsAuthor !== undefined) ids.push(facts.followsAuthor ? 'unfollow' : 'follow')
  ids.push('copyLink')
  if (facts.canReport) ids.push('reportPost')
  return ids
}

/** What this player may do with a post. */
export const postMenuItems = (facts: PostMenuFacts): readonly PostMenuItem[] =>
  idsFor(facts).map((id) => ({ id, destructive: DESTRUCTIVE.has(id) }))
