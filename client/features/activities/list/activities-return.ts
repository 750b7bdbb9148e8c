import { createPageReturn } from '../../../core/navigation/page-return.ts'

/** The store holds the list itself, with its filters. */
export const activitiesReturn = createPageReturn()
