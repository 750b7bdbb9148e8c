import { createQueue } from '../../../shared/turns.ts'

/** How many threads a job after a capture may use: the game is still running, and needs the other processors. */
export const THREADS_BESIDE_GAME = 2

const inTurn = createQueue()

/** Runs the work on a new clip's camera after that of earlier clips, one at a time. */
export const besideGame = <T>(work: () => Promise<T>): Promise<T> => inTurn(work)
