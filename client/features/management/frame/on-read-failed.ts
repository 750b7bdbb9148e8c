import { watch } from 'vue'
import type { Read } from '../../../core/service/use-read.ts'

const UNDECIDED = new Set(['idle', 'loading', 'ok'])

export const hasReadFailed = (read: Read<unknown, string>) => !UNDECIDED.has(read.status)

/** Runs something when loading fails, in addition to what the part itself shows. */
export const onReadFailed = (read: Read<unknown, string>, run: () => unknown) =>
  watch(
    () => hasReadFailed(read),
    (hasFailed) => hasFailed && run(),
  )
