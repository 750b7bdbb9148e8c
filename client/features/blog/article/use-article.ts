import { computed } from 'vue'
import { usePageHead } from '../../../core/navigation/document-head.ts'
import { validateMgmtAccess } from '../../../core/service/management-access.ts'
import { settled } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useBlogApi } from '../../../domain/blog/blog-api.ts'
import { articlePath } from '../../../domain/blog/blog-post.ts'

const EDITORS = new Set(['admin', 'media'])

/** The article at an address, the reason if there is none, and whether this reader can edit it. */
export function useArticle(slug: string) {
  const { getBlogPostBySlug } = useBlogApi()
  const session = useAuthenticationStore()
  const article = useRead(() => settled(getBlogPostBySlug(slug)))
  /** Loaded again when another reader signs in on the page. */
  const role = useRead(async () => ({
    status: 'ok',
    data: session.currentUser ? (await validateMgmtAccess())?.role : undefined,
  }))

  usePageHead({
    title: () => article.data?.title,
    description: () => article.data?.excerpt ?? undefined,
    image: () => article.data?.coverImageLink ?? undefined,
    ogType: 'article',
    noindex: () => article.status === 'not-found',
    canonicalPath: articlePath(slug),
  })

  return { article, mayEdit: computed(() => EDITORS.has(role.data ?? '')) }
}
