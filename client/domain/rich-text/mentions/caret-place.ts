/** Everything that decides where the text of a field breaks and how wide it runs. */
const COPIED = [
  'box-sizing',
  'width',
  'padding-top',
  'padding-right',
  'padding-bottom',
  'padding-left',
  'border-top-width',
  'border-right-width',
  'border-bottom-width',
  'border-left-width',
  'font-style',
  'font-variant',
  'font-weight',
  'font-stretch',
  'font-size',
  'font-size-adjust',
  'line-height',
  'font-family',
  'text-align',
  'text-transform',
  'text-indent',
  'letter-spacing',
  'word-spacing',
  'tab-size',
]

export type TextField = HTMLInputElement | HTMLTextAreaElement

/**
 * The position on the screen of a character in a text field. Browsers don't tell it, so the text is laid out again in a
 * hidden copy.
 */
export function caretPlace(field: TextField, index: number) {
  const style = getComputedStyle(field)
  const mirror = document.createElement('div')
  for (const name of COPIED) mirror.style.setProperty(name, style.getPropertyValue(name))
  Object.assign(mirror.style, {
    position: 'absolute',
    visibility: 'hidden',
    borderStyle: 'solid',
    whiteSpace: 'pre-wrap',
    overflowWrap: field instanceof HTMLInputElement ? 'normal' : 'break-word',
  })
  const marker = document.createElement('span')
  marker.textContent = field.value.slice(index) || '.'
  mirror.append(field.value.slice(0, index), marker)
  document.body.append(mirror)
  const { offsetTop, offsetLeft } = marker
  mirror.remove()

  const box = field.getBoundingClientRect()
  const top = box.top + offsetTop - field.scrollTop
  const left = box.left + offsetLeft - field.scrollLeft
  const height = Number.parseInt(style.lineHeight, 10) || field.clientHeight
  return { top, bottom: top + height, left, right: left }
}
