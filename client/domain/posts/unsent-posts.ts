import { patched } from '../../../shared/defined.ts'
import { readStoredJson, writeStored } from '../../core/stored-values.ts'
import { cloudClipGameName } from '../cloud/index.ts'
import type { PostDraft } from './post-flow.ts'

/** Posts that the service doesn't have yet. They outlive the page, each player's under their own account. */
export interface UnsentPosts {
  /** In the page's store. */
  readonly place: string
  list(): readonly UnsentPost[]
  keep(post: UnsentPost): void
  forget(id: string): void
}

interface UnsentPost {
  readonly id: string
  readonly draft: PostDraft
}

const isWhole = ({ id, draft }: UnsentPost) => typeof id === 'string' && Array.isArray(draft?.clips)

/** All that a post shows of its clips; what else is known of them would soon fill the page's store. */
const withoutManifests = ({ clips, ...draft }: PostDraft): PostDraft => ({
  ...draft,
  clips: clips.map((clip) => patched(clip, { gameName: cloudClipGameName(clip) ?? undefined, manifest: undefined })),
})

export function unsentPostsOf(userId: string): UnsentPosts {
  const place = `kestova.unsent-posts.${userId}`

  /** Read anew each time: another tab may have changed it. */
  function list(): readonly UnsentPost[] {
    const stored = readStoredJson(place)
    return Array.isArray(stored) ? stored.filter((each) => each && isWhole(each)) : []
  }

  const others = (id: string) => list().filter((each) => each.id !== id)

  return {
    place,
    list,
    keep: ({ id, draft }) =>
      writeStored(place, JSON.stringify([{ id, draft: withoutManifests(draft) }, ...others(id)])),
    forget: (id) => writeStored(place, JSON.stringify(others(id))),
  }
}
