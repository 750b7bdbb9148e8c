import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'
import { type DigestAnswer, getLatestDigest } from './digest.ts'

const POLL_MS = 3_000
const MOST_POLLS = 60

/** The newest digest. While the service is still writing it, it is asked for every few seconds, for three minutes. */
export function useDigest() {
  const answer = shallowRef<DigestAnswer>()
  const isLoading = ref(true)
  let polls = 0
  let isGone = false

  const wait = useTimeoutFn(poll, POLL_MS, { immediate: false })

  async function read() {
    const next = await getLatestDigest()
    if (isGone) return
    const isTooLong = next.state === 'pending' && polls >= MOST_POLLS
    answer.value = isTooLong ? { state: 'error' } : next
    if (answer.value.state === 'pending') wait.start()
  }

  async function poll() {
    polls++
    await read()
  }

  async function load() {
    wait.stop()
    polls = 0
    isLoading.value = true
    await read()
    isLoading.value = false
  }
  void load()

  return {
    digest: computed(() => (answer.value?.state === 'ready' ? answer.value.digest : undefined)),
    state: computed(() => (isLoading.value || !answer.value ? 'pending' : answer.value.state)),
    isLoading,
    load,
    stop: () => (isGone = true),
  }
}
