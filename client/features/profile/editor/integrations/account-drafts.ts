import { defineStore } from 'pinia'
import { computed, onMounted, reactive, ref } from 'vue'
import type { IntegrationKey } from '../../../../domain/profiles/integration-data.ts'
import type { Profile } from '../../../../domain/profiles/profile.ts'
import { hasLinkedProfile } from '../../../../domain/profiles/widgets.ts'

interface Entry {
  /** What the form edits. */
  value: object
  saved: string
  readonly save: (value: never) => Promise<unknown>
}

/** The settings of linked accounts, as far as their forms have been opened in this editing. */
export const useAccountDrafts = defineStore('profile-integration-drafts', () => {
  const entries = reactive(new Map<IntegrationKey, Entry>())
  /** Goes up when the editing ends: what was asked for before then is no longer wanted. */
  let session = 0
  const changed = computed(() => [...entries.values()].filter(({ value, saved }) => JSON.stringify(value) !== saved))

  return {
    session: () => session,
    has: (key: IntegrationKey) => entries.has(key),
    open<Value extends object>(key: IntegrationKey, value: Value, save: (value: Value) => Promise<unknown>) {
      const saved = JSON.stringify(value)
      entries.set(key, { value: JSON.parse(saved), saved, save })
    },
    draftOf: <Value extends object>(key: IntegrationKey) => entries.get(key)?.value as Value | undefined,
    changeCount: () => changed.value.length,
    /** Every form is tried, also after one that failed; that one keeps its changes. */
    async save() {
      const failures: unknown[] = []
      for (const entry of changed.value) {
        const sent = JSON.stringify(entry.value)
        try {
          await entry.save(entry.value as never)
          entry.saved = sent
        } catch (error) {
          failures.push(error)
        }
      }
      if (failures.length > 0) throw failures[0]
    },
    discard() {
      for (const entry of entries.values()) entry.value = JSON.parse(entry.saved)
    },
    /** An account that is gone has no settings to save. */
    settleDisconnected(profile: Profile) {
      for (const key of entries.keys()) if (!hasLinkedProfile(profile, key)) entries.delete(key)
    },
    reset() {
      entries.clear()
      session++
    },
  }
})

/** The draft of one account's settings, read when its form first opens. Opened again, it shows what was left. */
export function useAccountDraft<Value extends object>(
  key: IntegrationKey,
  load: () => Promise<Value>,
  save: (value: Value) => Promise<unknown>,
) {
  const drafts = useAccountDrafts()
  const state = ref<'idle' | 'loading' | 'error'>('idle')

  async function read() {
    const session = drafts.session()
    state.value = 'loading'
    try {
      const value = await load()
      if (session === drafts.session() && !drafts.has(key)) drafts.open(key, value, save)
      state.value = 'idle'
    } catch {
      state.value = 'error'
    }
  }

  onMounted(read)
  return { draft: computed(() => drafts.draftOf<Value>(key)), state, retry: read }
}
