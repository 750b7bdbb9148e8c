import { createTurns } from '../../../../shared/turns.ts'

/**
 * Queues the work on a clip's captions. The queue belongs to the clip, not to the page: waiting edits are still stored
 * after the page was left, and a page that opens the clip again reads them afterwards.
 */
export const { take: inTurn } = createTurns()
