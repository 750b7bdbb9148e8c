import { watch } from 'vue'
import type { Post } from '../post.ts'

/** After an answer, lists that were requested before it may still arrive within this time. */
const LATEST_READ_MS = 10_000

/** A change that the player makes to a post, from the press until no outdated list can arrive any more. */
export interface OwnChange {
  /** The record that shows it. */
  post: Post
  /** Nothing goes on in another's name. */
  readonly isSamePlayer: () => boolean
  /** By `performance.now()`; undefined while it is under way. */
  answeredAt?: number
}

/**
 * Keeps one kind of change, by the post's id. When a list is reloaded, its new records may not contain the change yet;
 * `renew` applies it to them.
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
    /** After a refusal, the next list has the right state, so the change is forgotten at once. */
    end(change: Change, isTaken: boolean) {
      if (isTaken) change.answeredAt = performance.now()
      else changes.delete(change.post.postId)
    },
  }
}
