import type { Ref } from 'vue'

export type Answer<Value> = Promise<Value> | undefined

export const orNothing = <Value>(answer: Answer<Value>) => answer?.catch(() => undefined)

/** Stores an answer in a ref. After a failure, the ref keeps its last value. */
export async function keep<Value>(target: Ref<Value>, answer: Answer<Value>) {
  const value = await orNothing(answer)
  if (value !== undefined) target.value = value
}
