import { watch } from 'vue'
import type { Read } from '../../../core/service/use-read.ts'

const UNDECIDED = new Set(['idle', 'loading', 'ok'])

/** There is no answer, and none is on its way. */
export const hasReadFailed = (read: Read<unknown, string>) => !UNDECIDED.has(read.status)

/** For what has to happen besides what shows in the place of the answer. */
export const onReadFailed = (read: Read<unknown, string>, run: () => unknown) =>
  watch(
    () => hasReadFailed(read),
    (hasFailed) => hasFailed && run(),
  )
