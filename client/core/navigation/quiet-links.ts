/** What a link is for the keyboard and for screen readers while it has no address. */
const STAND_INS = { role: 'link', tabindex: '0' }
/** Whatever may follow a link, copy it, drag it or leave it. Heard here first, before the browser acts. */
const USES = ['pointerdown', 'click', 'auxclick', 'contextmenu', 'dragstart', 'keydown', 'pointerout'] as const

/**
 * A browser shows the address of the link under the mouse in a bubble, which tells players that the program's window is
 * a web page. So that link has no address until somebody uses it.
 */
export function quietLinks() {
  let giveBack: (() => void) | undefined

  function quiet({ target, pointerType, buttons }: PointerEvent) {
    const link = target instanceof Element ? target.closest('a[href]') : null
    const address = link?.getAttribute('href')
    if (!link || !address || pointerType !== 'mouse' || buttons > 0) return
    giveBack?.()
    const added = Object.entries(STAND_INS).filter(([name]) => !link.hasAttribute(name))
    for (const [name, value] of added) link.setAttribute(name, value)
    link.removeAttribute('href')
    giveBack = () => {
      giveBack = undefined
      if (!link.hasAttribute('href')) link.setAttribute('href', address) // unless the page has given it another one
      for (const [name] of added) link.removeAttribute(name)
    }
  }

  for (const hover of ['pointerover', 'pointermove'] as const) window.addEventListener(hover, quiet)
  for (const use of USES) window.addEventListener(use, () => giveBack?.(), { capture: true })
}
