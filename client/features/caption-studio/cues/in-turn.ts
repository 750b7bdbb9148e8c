import { createTurns } from '../../../../shared/turns.ts'

/**
 * Runs edits of a clip's captions one after another. The queue belongs to the clip, not to the page: edits are still
 * stored after the page was closed, and a page that opens the clip again loads the captions afterwards.
 */
export const { take: inTurn } = createTurns()
