import { createTurns } from '../../../../shared/turns.ts'

/**
 * Does work on a clip's captions after all that was asked before. It belongs to the clip and not to a page: what waits is
 * still done when the page has gone, and who opens the clip again reads it afterwards.
 */
export const { take: inTurn } = createTurns()
