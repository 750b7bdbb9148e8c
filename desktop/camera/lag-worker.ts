/*
 * Runs one lag estimate off the main thread: the first message carries the arguments, the reply
 * the result.
 */
import { parentPort } from 'node:worker_threads'
import { estimateLag } from '../media/sound/voice-lag.ts'

export type LagQuestion = Parameters<typeof estimateLag>
export type LagAnswer = ReturnType<typeof estimateLag>

parentPort?.once('message', (question: LagQuestion) => {
  parentPort?.postMessage(estimateLag(...question) satisfies LagAnswer)
})
