import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { UpdateNote } from '../../../shared/service/config.ts'
import { replaysOneTimePrompts } from '../../core/one-time-prompts.ts'
import { ask } from '../../core/service/ask.ts'
import { readStored, writeStored } from '../../core/stored-values.ts'

const SEEN_KEY = 'kestova.updateLogSeenVersion'

/** What is new in this release, shown once to players who know an earlier one. */
export const useUpdateLogStore = defineStore('updateLog', () => {
  const current = ref<UpdateNote>()
  const seenVersion = ref(replaysOneTimePrompts() ? undefined : readStored(SEEN_KEY))
  /** New players aren't shown the news of a release: everything is new to them. */
  const isNewcomer = seenVersion.value === undefined && !replaysOneTimePrompts()
  const loadState = ref<'idle' | 'fetching' | 'done'>('idle')
  /** The sheet that shows the note is on the page. */
  const hosted = ref(false)
  const visible = computed(() => current.value !== undefined && current.value.version !== seenVersion.value)

  async function load() {
    if (loadState.value !== 'idle') return
    loadState.value = 'fetching'
    try {
      const note = await ask('GET /api/update-log/current', {}, { needs: { nothingOr: { version: '' } } })
      if (isNewcomer) noteSeen(note?.version ?? '')
      current.value = note
    } catch {
      // No note is worth an error: the next start asks again.
    }
    loadState.value = 'done'
  }

  function noteSeen(version: string) {
    seenVersion.value = version
    writeStored(SEEN_KEY, version)
  }

  return {
    current,
    hosted,
    visible,
    /** Tours wait while the note shows, or may show in a moment. */
    coversTours: computed(() => hosted.value && (loadState.value === 'fetching' || visible.value)),
    load,
    acknowledge: () => current.value && noteSeen(current.value.version),
  }
})
