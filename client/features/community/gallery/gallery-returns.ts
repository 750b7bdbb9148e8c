import { createPageReturn } from '../../../core/navigation/page-return.ts'
import type { ListSnapshot } from '../../../core/navigation/returning-list.ts'

/** Each gallery keeps its own place, because templates and articles lead to each other. */
export const galleryReturns = {
  styles: createPageReturn<ListSnapshot>(),
  articles: createPageReturn<ListSnapshot>(),
}
