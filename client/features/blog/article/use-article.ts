import { computed, ref, shallowRef } from 'vue'
import { usePageHead } from '../../../core/navigation/document-head.ts'
import { httpStatusOf } from '../../../core/service/http.ts'
import { validateMgmtAccess } from '../../../core/service/management-access.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useBlogApi } from '../../../domain/blog/blog-api.ts'
import { articlePath, type BlogPost } from '../../../domain/blog/blog-post.ts'

const EDITORS = new Set(['admin', 'media'])

/** The article at an address, or why there is none, and whether this reader may change it. */
export function useArticle(slug: string) {
  const { getBlogPostBySlug } = useBlogApi()
  const session = useAuthenticationStore()
  const post = shallowRef<BlogPost>()
  const state = ref<'loading' | 'done' | 'not-found' | 'error'>('loading')
  const role = ref<string>()

  async function load() {
    state.value = 'loading'
    try {
      post.value = await getBlogPostBySlug(slug)
      state.value = 'done'
    } catch (error) {
      state.value = httpStatusOf(error) === 404 ? 'not-found' : 'error'
      return
    }
    if (session.isAuthenticated) role.value = (await validateMgmtAccess())?.role
  }
  void load()

  usePageHead({
    title: () => post.value?.title,
    description: () => post.value?.excerpt ?? undefined,
    image: () => post.value?.coverImageLink ?? undefined,
    ogType: 'article',
    noindex: () => state.value === 'not-found',
    canonicalPath: articlePath(slug),
  })

  return { post, state, load, mayEdit: computed(() => EDITORS.has(role.value ?? '')) }
}
