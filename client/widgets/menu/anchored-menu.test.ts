/*
 * Checks that an anchored menu and a typing list hold separate claims, so either one alone makes
 * `isAnchoredMenuOpen` true.
 */
import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { inSetup } from '../../test/in-setup.ts'
import { isAnchoredMenuOpen, useAnchoredMenu } from './anchored-menu.ts'
import { useTypingList } from './use-typing-list.ts'

test('a list that opens while the player types in a menu leaves the menu open', async () => {
  const size = { width: 100, height: 100 }
  const menu = inSetup(() => useAnchoredMenu(size))
  const isTyping = ref(false)
  inSetup(() => useTypingList({ isOpen: () => isTyping.value, anchor: () => undefined, size: () => size }))
  menu.openAt(new MouseEvent('contextmenu'))
  isTyping.value = true
  await nextTick()
  expect(menu.open.value).toBe(true)
  menu.close()
  // The menu has given up its claim by now, so only the list's claim keeps this true.
  expect(isAnchoredMenuOpen()).toBe(true)
  isTyping.value = false
  await nextTick()
  expect(isAnchoredMenuOpen()).toBe(false)
})
