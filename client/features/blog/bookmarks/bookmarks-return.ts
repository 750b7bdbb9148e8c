/*
 * Creates the one page return, typed for list snapshots, that its importers share.
 */
import { createPageReturn } from '../../../core/navigation/page-return.ts'
import type { ListSnapshot } from '../../../core/navigation/returning-list.ts'

export const bookmarksReturn = createPageReturn<ListSnapshot>()
