/*
 * Keeps the list of all articles for staff, with its filter, page and selection, and archives or
 * restores the selected ones. `useNumberedList` reads the pages, with `status` as a filter, and
 * `useKeptPart` brings back the place where the list was left. `toArchive` and `toRestore` split
 * the selection by status, and `setArchived` takes ids, reports the outcome and loads the list
 * again.
 */
import { computed, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import { settled } from '../../../core/service/quiet.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useBlogApi } from '../../../domain/blog/blog-api.ts'
import type { BlogPost, BlogPostStatus } from '../../../domain/blog/blog-post.ts'
import { useKeptPart } from '../frame/console-place.ts'
import type { StaffActions } from '../frame/staff-actions.ts'

const PAGE_SIZE = 10

/** The filters of the list. */
interface Shown {
  readonly status: BlogPostStatus | ''
  readonly page: number
  readonly size: number
}

/** All articles. Published ones can be archived, which hides them from readers, and published again. */
export function useAllPosts(actions: StaffActions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { getBlogPosts, setBlogPostsArchived } = useBlogApi()
  // The count is passed twice: by name for the placeholder in the text, and as a number to choose
  // between singular and plural.
  const counted = (key: string, count: number) => t(`pages.blog.management.${key}`, { count }, count)

  // The function reads `status` and `list`, which are declared further down, so it must not be
  // called before both exist. Without a kept place, the list starts unfiltered on page 0.
  const found: Shown = useKeptPart('all articles', () => ({
    status: status.value,
    page: list.page,
    size: list.size,
  })) ?? {
    status: '',
    page: 0,
    size: PAGE_SIZE,
  }
  const status = ref(found.status)
  const list = useNumberedList<BlogPost>({
    read: (page, size) => settled(getBlogPosts(page, size, status.value, 'createdAt,desc')),
    size: found.size,
    start: { page: found.page },
    filters: [status],
  })

  async function setArchived(ids: readonly string[], isArchived: boolean) {
    const verb = isArchived ? 'archive' : 'unarchive'
    await actions.run(
      'archive',
      async () => {
        // The service may change some articles and skip others. Of 3 ids with 1 skipped, the user
        // sees a success for 2 and an error for 1.
        const { updatedIds, skippedIds } = await setBlogPostsArchived(ids, isArchived)
        toast.showSuccess(counted(`${verb}Success`, updatedIds.length))
        if (skippedIds.length > 0) toast.showError(counted(`${verb}Skipped`, skippedIds.length))
        const changed = { status: isArchived ? ('ARCHIVED' as const) : ('APPROVED' as const) }
        // Updates the rows that were really changed, so that they are right while the list loads
        // again. Skipped ones keep their status.
        list.items = list.items.map((post) => (updatedIds.includes(post.id) ? { ...post, ...changed } : post))
        list.selected = []
        // Still needed after the update above, because a changed article may no longer match the
        // chosen status.
        await list.load()
      },
      t('pages.blog.management.archiveError'),
    )
  }

  // Looks at the loaded items only. A selected id that isn't among them, or whose article has
  // another status, is left out.
  const selectedIn = (wanted: BlogPostStatus) =>
    computed(() => list.items.filter((post) => post.status === wanted && list.selected.includes(post.id)))

  return {
    status,
    list,
    running: actions.running,
    setArchived,
    toArchive: selectedIn('APPROVED'),
    toRestore: selectedIn('ARCHIVED'),
  }
}
export type AllPosts = ReturnType<typeof useAllPosts>
