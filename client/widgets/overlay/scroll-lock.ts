import { onScopeDispose, toValue, watch, type MaybeRefOrGetter } from 'vue'

const HELD_PROPERTIES = ['position', 'top', 'left', 'right', 'width', 'overflow'] as const

let locks = 0
let before: { styles: Record<string, string>; scrollY: number } | undefined

/** Keeps the page behind an overlay from scrolling, until each call of this has been undone. */
export function lockBodyScroll() {
  locks += 1
  if (locks > 1) return
  const { style } = document.body
  const page = document.documentElement
  // Hiding the scroll bar would make the page wider and move its content, so its room is kept.
  if (window.innerWidth > page.clientWidth) page.style.scrollbarGutter = 'stable'
  const scrollY = window.scrollY
  before = { styles: Object.fromEntries(HELD_PROPERTIES.map((name) => [name, style.getPropertyValue(name)])), scrollY }
  Object.assign(style, { position: 'fixed', top: `${-scrollY}px`, left: '0', right: '0', width: '100%' })
  style.overflow = 'hidden'
}

export function unlockBodyScroll() {
  locks = Math.max(0, locks - 1)
  if (locks > 0 || !before) return
  for (const [name, value] of Object.entries(before.styles)) {
    if (value) document.body.style.setProperty(name, value)
    else document.body.style.removeProperty(name)
  }
  document.documentElement.style.scrollbarGutter = ''
  window.scrollTo({ top: before.scrollY, behavior: 'instant' })
  before = undefined
}

export const isBodyScrollLocked = () => locks > 0

/** Phones scroll to a focused field even while the page is locked. This scrolls back. */
export function scrollPageTopWhileLocked() {
  if (locks > 0) window.scrollTo({ top: 0, behavior: 'instant' })
}

export function useBodyScrollLock(active: MaybeRefOrGetter<boolean>) {
  let held = false
  function hold(wanted: boolean) {
    if (wanted === held) return
    held = wanted
    if (wanted) lockBodyScroll()
    else unlockBodyScroll()
  }
  watch(() => toValue(active), hold, { immediate: true })
  onScopeDispose(() => hold(false))
}
