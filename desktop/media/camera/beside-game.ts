import { createQueue } from '../../../shared/turns.ts'

/** After a capture the game goes on. It keeps the other processors, and clips take turns. */
export const THREADS_BESIDE_GAME = 2

const inTurn = createQueue()

/** Runs what a new clip's camera takes, once that of the clips before it is done. */
export const besideGame = <T>(work: () => Promise<T>): Promise<T> => inTurn(work)
