/*
 * Covers trimming, repeats, the limit and the separate lists of guests and players.
 */
import { expect, test } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useRecentSearches } from './recent-searches.ts'

test('the newest eight searches of each player are kept, and invalid stored values are ignored', async () => {
  localStorage.setItem('kestova.recentSearches:guest', '["rain", 7, null]')
  localStorage.setItem('kestova.recentSearches:mirelle', '{"not": "a list"}')
  const player = ref<string>()
  // The scope owns the watcher, as there is no component here.
  const recent = effectScope().run(() => useRecentSearches(() => player.value))
  recent?.add('  RAIN ')
  recent?.add(' ')
  // The new spelling replaces the stored "rain", and the blank term is ignored.
  expect(recent?.terms.value).toEqual(['RAIN'])

  player.value = 'mirelle'
  await nextTick()
  expect(recent?.terms.value).toEqual([])
  // Nine terms are added, so the oldest, "a", drops out.
  for (const term of 'abcdefghi') recent?.add(term)
  expect(JSON.parse(localStorage.getItem('kestova.recentSearches:mirelle') ?? '')).toEqual([...'ihgfedcb'])
  recent?.clear()
  expect(localStorage.getItem('kestova.recentSearches:mirelle')).toBeNull()
})
