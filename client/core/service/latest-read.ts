import { reactive, ref, shallowRef, type ShallowRef } from 'vue'

export interface LatestRead<Data> {
  /** The last answer stays until the next one. */
  readonly data: Data | undefined
  readonly status: 'idle' | 'loading' | 'done' | 'error'
  load(): Promise<void>
}

interface LatestReadOptions {
  /** After a failure, too. */
  keeps?: boolean
  onFailure?: () => void
}

/** A record that is read anew whenever what it depends on changes: only the answer to the newest question counts. */
export function useLatestRead<Data>(
  read: () => Promise<Data>,
  { keeps = false, onFailure }: LatestReadOptions = {},
): LatestRead<Data> {
  const data = shallowRef() as ShallowRef<Data | undefined>
  const status = ref<LatestRead<Data>['status']>('idle')
  let question = 0

  async function load() {
    const mine = ++question
    status.value = 'loading'
    const answer = await read().then(
      (found) => ({ found }),
      () => undefined,
    )
    if (mine !== question) return
    status.value = answer ? 'done' : 'error'
    if (answer || !keeps) data.value = answer?.found
    if (!answer) onFailure?.()
  }

  return reactive({ data, status, load }) as LatestRead<Data>
}
