import { whenever } from '@vueuse/core'
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { httpStatusOf } from '../../../core/service/http.ts'
import { takeOver, theirsBeside } from '../../../core/service/take-over.ts'
import { makeOnce } from '../../../core/session/attempts.ts'
import { useBegun } from '../../../core/session/begun.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useBlogApi } from '../../../domain/blog/blog-api.ts'
import { articlePath, type FullBlogPost, isEditable } from '../../../domain/blog/blog-post.ts'

const wordsOf = ({ title, markdownBody }: FullBlogPost) => ({ title, markdownBody })

/** The draft of a new or existing article. `leave` goes to another page. */
export function useBlogDraft(postId: string | undefined, leave: (path: string) => unknown) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useBlogApi()

  const fields = reactive({ title: '', markdownBody: '' })
  const cover = shallowRef<File>()
  const stored = shallowRef<FullBlogPost>()
  /** The texts as the service has stored them. */
  const known = shallowRef({ ...fields })
  const theirs = shallowRef<Partial<typeof fields>>({})
  const isLoading = ref(postId !== undefined)
  /** Pictures in the text are being uploaded. */
  const isUploading = ref(false)
  const saving = shallowRef<Promise<boolean>>()

  let isGone = false
  onScopeDispose(() => (isGone = true))

  async function load(id: string) {
    try {
      const post = await api.getBlogPostForEdit(id)
      known.value = wordsOf(post)
      Object.assign(fields, known.value)
      stored.value = post
    } catch {
      if (isGone) return
      toast.showError(t('pages.blog.edit.loadError'))
      void leave('/management')
    }
    isLoading.value = false
  }
  if (postId) void load(postId)

  const canEdit = computed(() => (postId ? stored.value !== undefined && isEditable(stored.value) : true))
  const canSave = computed(
    () => canEdit.value && !saving.value && !isUploading.value && !!fields.title.trim() && !!fields.markdownBody.trim(),
  )
  const isDirty = computed(
    () =>
      cover.value !== undefined ||
      fields.title !== known.value.title ||
      fields.markdownBody !== known.value.markdownBody,
  )

  /**
   * Whether somebody else has changed the article meanwhile. The whole team can edit published articles, so nobody may
   * overwrite changes that they haven't seen.
   */
  async function hasChanged(id: string): Promise<boolean> {
    const current = wordsOf(await api.getBlogPostForEdit(id))
    const before = known.value
    if (!takeOver(fields, before, current)) return false
    theirs.value = theirsBeside(fields, before, current)
    known.value = current
    return true
  }

  /** Returns whether the article is stored. After a failure, the draft is kept. */
  async function store(): Promise<boolean> {
    let failure = 'pages.blog.edit.saveError'
    try {
      if (postId && (await hasChanged(postId))) {
        toast.showWarning(t('toast.changedMeanwhile'))
        return false
      }
      failure = 'toast.blogCoverUploadError'
      const coverImageFileName = cover.value ? await api.uploadCoverImage(cover.value) : ''
      failure = postId ? 'pages.blog.edit.saveError' : 'toast.blogCreateError'
      const words = { ...fields, title: fields.title.trim() }
      await (postId
        ? api.updateBlogPost(postId, { ...words, ...(coverImageFileName && { coverImageFileName }) })
        : begun.post((key) =>
            makeOnce(`article ${key}`, { ...words, coverImageFileName }, api.createBlogPost, api.updateBlogPost),
          ))
      known.value = { ...fields }
      cover.value = undefined
      return true
    } catch (error) {
      // With status 409, staff have decided about the article or archived it since it was opened.
      toast.showError(t(httpStatusOf(error) === 409 ? 'pages.blog.edit.notEditable' : failure))
      return false
    }
  }

  async function save() {
    if (!canSave.value) return
    if (!postId && !cover.value) return toast.showError(t('toast.blogCoverRequired'))
    saving.value = store()
    const isStored = await saving.value
    saving.value = undefined
    if (!isStored) return
    toast.showSuccess(t(`pages.blog.${postId ? 'edit' : 'create'}.successMessage`))
    const { status, slug } = stored.value ?? {}
    void leave(postId && status === 'APPROVED' && slug ? articlePath(slug) : '/management')
  }

  /** Keeps the draft in case the page is closed. The cover isn't kept. */
  const begun = useBegun(postId ? `article.${postId}` : 'article', () =>
    isDirty.value ? { fields: { ...fields }, known: known.value } : undefined,
  )
  /** Restores the draft. Later changes of the stored article are merged when it is saved. */
  function resume() {
    const left = begun.take()
    if (!left?.fields) return
    known.value = left.known
    Object.assign(fields, left.fields)
  }
  whenever(canEdit, resume, { immediate: true })

  return {
    fields,
    cover,
    stored,
    theirs,
    isLoading,
    isUploading,
    saving,
    canEdit,
    canSave,
    isDirty,
    save,
    giveUp: begun.forget,
  }
}
