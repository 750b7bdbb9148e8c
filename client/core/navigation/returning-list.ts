import { onBeforeRouteLeave, useRoute } from 'vue-router'
import {
  type KeptPage,
  type NumberedList,
  type NumberedListOptions,
  useNumberedList,
} from '../service/numbered-list.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import type { createPageReturn, Snapshot } from './page-return.ts'

export interface ListSnapshot extends Snapshot {
  readonly list: KeptPage<unknown>
}
export type ListReturn = ReturnType<typeof createPageReturn<ListSnapshot>>

/**
 * A list that stands as the player left it when they come back from one of its entries. It is read anew meanwhile,
 * because they may have changed that entry.
 */
export function useReturningList<Item>(place: ListReturn, options: NumberedListOptions<Item>): NumberedList<Item> {
  const route = useRoute()
  const session = useAuthenticationStore()
  const userId = () => session.currentUser?.userId

  const kept = place.take(userId(), route.fullPath)?.list as KeptPage<Item> | undefined
  const list = useNumberedList<Item>({ ...options, kept })
  onBeforeRouteLeave((next) => {
    const left = list.keep()
    if (left) place.stash({ list: left, userId: userId(), view: route.fullPath }, next)
  })
  void list.load()
  return list
}
