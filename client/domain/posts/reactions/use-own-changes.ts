import { watch } from 'vue'
import type { Post } from '../post.ts'

/** So long after an answer, a list may still come that was asked for before it. */
const LATEST_READ_MS = 10_000

/** What the player does to one post, from the press until no list can bring back how it was before. */
export interface OwnChange {
  /** The record that shows it. */
  post: Post
  /** Nothing goes on in another's name. */
  readonly isSamePlayer: () => boolean
  /** By `performance.now()`; undefined while it is under way. */
  answeredAt?: number
}

/**
 * Keeps one kind of change by the post's id. A list that is read anew brings other records, which may not know of the
 * change yet: `renew` lays it on them.
 */
export function useOwnChanges<Change extends OwnChange>(
  posts: () => readonly Post[],
  renew: (change: Change, record: Post) => void,
) {
  const changes = new Map<string, Change>()

  function meet(record: Post) {
    const change = changes.get(record.postId)
    if (!change || change.post === record) return
    const { answeredAt = Infinity } = change
    if (change.isSamePlayer() && performance.now() - answeredAt < LATEST_READ_MS) {
      change.post = record
      renew(change, record)
    } else changes.delete(record.postId)
  }
  watch(
    () => [...posts()],
    (records) => changes.size > 0 && records.forEach(meet),
  )

  return {
    all: () => changes.values(),
    underWay(postId: string): Change | undefined {
      const change = changes.get(postId)
      return change?.answeredAt === undefined ? change : undefined
    },
    begin: (change: Change) => void changes.set(change.post.postId, change),
    /** What a refused change left is for the next list to say. */
    end(change: Change, isTaken: boolean) {
      if (isTaken) change.answeredAt = performance.now()
      else changes.delete(change.post.postId)
    },
  }
}
