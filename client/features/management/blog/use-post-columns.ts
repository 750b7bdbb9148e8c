/*
 * Describes how articles appear in a table: the shared columns and the action for editing. Each
 * table picks its columns from `columns` and calls `editAction` for a row. Texts come from the
 * translations for managing blogs.
 */
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { type BlogPost, isEditable } from '../../../domain/blog/blog-post.ts'
import type { TableAction, TableColumn } from '../../../widgets/table/table-column.ts'

/**
 * Needs an entry for every status, since the status column looks up its tone here without a
 * fallback.
 */
const TONES = { PENDING: 'warning', APPROVED: 'success', DENIED: 'danger', ARCHIVED: 'muted' } as const

/** The columns that all tables of articles have. */
export function usePostColumns() {
  const { t } = useI18n()
  const router = useRouter()
  const word = (key: string) => t(`pages.blog.management.${key}`)

  // `satisfies` checks each column against the type but keeps the exact keys, so `columns.title`
  // is known to exist and a misspelt name doesn't compile.
  const columns = {
    title: { key: 'title', label: word('columns.title'), value: ({ title }) => title },
    author: { key: 'author', label: word('columns.author'), value: ({ owningUser }) => owningUser.displayName },
    status: {
      key: 'status',
      label: word('columns.status'),
      value: ({ status }) => word(`status.${status}`),
      tone: ({ status }) => TONES[status],
    },
    createdAt: { key: 'createdAt', label: word('columns.createdAt'), value: ({ createdAt }) => createdAt, kind: 'day' },
  } as const satisfies Record<string, TableColumn<BlogPost>>

  // Returns an empty array for articles that can't be edited, so a table can add it to other
  // actions without a check.
  const editAction = (post: BlogPost): TableAction[] =>
    isEditable(post)
      ? [
          {
            key: 'edit',
            label: word('actions.edit'),
            run: () => router.push({ name: 'edit-blog-post', params: { postId: post.id } }),
          },
        ]
      : []

  return { columns, editAction }
}
