import { ref, shallowRef } from 'vue'
import { onSessionEnd } from '../../core/session/teardown.ts'
import type { Person } from '../people/person.ts'

export type BlockTarget = Pick<Person, 'userId' | 'displayName'>

export interface BlockOptions {
  onBlocked?: (() => void) | undefined
}

/** The player who is about to be blocked. There is one dialog for the whole client, which `BlockUserDialogHost` shows. */
export const pending = shallowRef<{ target: BlockTarget; options: BlockOptions } | null>(null)
export const dialogOpen = ref(false)

export function requestBlock({ userId, displayName }: BlockTarget, options: BlockOptions = {}) {
  pending.value = { target: { userId, displayName }, options }
  dialogOpen.value = true
}

export function resetBlockDialog() {
  dialogOpen.value = false
  pending.value = null
}
onSessionEnd('block dialog', resetBlockDialog)
