import { patched } from '../../../shared/defined.ts'
import { storedList } from '../../core/stored-list.ts'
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

/** All that a post shows of its clips; what else is known of them would soon fill the page's store. */
const withoutManifests = ({ clips, ...draft }: PostDraft): PostDraft => ({
  ...draft,
  clips: clips.map((clip) => patched(clip, { gameName: cloudClipGameName(clip) ?? undefined, manifest: undefined })),
})

export function unsentPostsOf(userId: string): UnsentPosts {
  const place = `kestova.unsent-posts.${userId}`
  const { list, keep, forget } = storedList<UnsentPost>(place, ({ draft }) => Array.isArray(draft?.clips))
  return { place, list, forget, keep: ({ id, draft }) => keep({ id, draft: withoutManifests(draft) }) }
}
