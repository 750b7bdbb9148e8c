import { defineStore } from 'pinia'
import { computed, reactive, watch } from 'vue'
import { settled } from '../../../../core/service/quiet.ts'
import { useRead } from '../../../../core/service/use-read.ts'
import type { IntegrationKey } from '../../../../domain/profiles/integration-data.ts'
import type { Profile } from '../../../../domain/profiles/profile.ts'
import { hasLinkedProfile } from '../../../../domain/profiles/widgets.ts'
import { InvalidDraft } from '../profile-draft.ts'

interface Entry {
  /** The value that the form edits. */
  value: object
  saved: string
  readonly save: (value: never) => Promise<unknown>
}

/** The settings of linked accounts whose forms have been opened. */
export const useAccountDrafts = defineStore('profile-integration-drafts', () => {
  const entries = reactive(new Map<IntegrationKey, Entry>())
  const changed = computed(() => [...entries.values()].filter(({ value, saved }) => JSON.stringify(value) !== saved))

  return {
    has: (key: IntegrationKey) => entries.has(key),
    open<Value extends object>(key: IntegrationKey, value: Value, save: (value: Value) => Promise<unknown>) {
      const saved = JSON.stringify(value)
      entries.set(key, { value: JSON.parse(saved), saved, save })
    },
    draftOf: <Value extends object>(key: IntegrationKey) => entries.get(key)?.value as Value | undefined,
    changeCount: () => changed.value.length,
    /** Saves all accounts, even after one has failed. That one keeps its changes. */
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
      if (failures.length > 0) throw failures.find((failure) => failure instanceof InvalidDraft) ?? failures[0]
    },
    discard() {
      for (const entry of entries.values()) entry.value = JSON.parse(entry.saved)
    },
    /** Removes the drafts of accounts that were unlinked. */
    settleDisconnected(profile: Profile) {
      for (const key of entries.keys()) if (!hasLinkedProfile(profile, key)) entries.delete(key)
    },
    reset: () => entries.clear(),
  }
})

/**
 * The draft of one account's settings. It is loaded when the form first opens, and keeps its changes while the form is
 * closed.
 */
export function useAccountDraft<Value extends object>(
  key: IntegrationKey,
  load: () => Promise<Value>,
  save: (value: Value) => Promise<unknown>,
) {
  const drafts = useAccountDrafts()
  const read = useRead(() => settled(load()))
  watch(
    () => read.data,
    (value) => value && !drafts.has(key) && drafts.open(key, value, save),
  )
  return { draft: computed(() => drafts.draftOf<Value>(key)), read }
}
