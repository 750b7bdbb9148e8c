/*
 * Lets the player choose part of a captured picture and hands it to the host to be saved or
 * posted. The capture is awaited as a promise while the texts load and the form is wired, and only
 * then does the picture appear. `crop` keeps the chosen area, which `finish` reads at each
 * submission and `cut` turns into PNG data.
 */
import type { PageApi } from '../../../shared/bridge/define.ts'
import type { overlayAPI, SnipCapture } from '../../../shared/bridge/small-windows.ts'
import { playChime } from '../chime.ts'
import '../page.css'
import { createCrop, type CropArea } from './crop.ts'
import './snip.css'

declare global {
  interface Window {
    overlayAPI: PageApi<typeof overlayAPI>
  }
}

function find<E extends HTMLElement>(id: string, kind: new () => E): E {
  const element = document.getElementById(id)
  if (!(element instanceof kind)) throw new Error(`the page has no #${id}`)
  return element
}

const bridge = window.overlayAPI
// The host sends the picture as soon as the page has loaded, so this must listen before the texts are loaded.
const captured = new Promise<SnipCapture>((resolve) => void bridge.onCapture(resolve))
const { snip } = (await import('../texts.ts')).texts
for (const element of document.querySelectorAll<HTMLElement>('[data-text]'))
  element.textContent = snip[element.dataset['text'] as keyof typeof snip]
const capture = find('capture', HTMLImageElement)
const form = find('form', HTMLFormElement)
const hint = find('hint', HTMLElement)
capture.alt = snip.picture
const size = find('size', HTMLElement)

const crop = createCrop(find('picture', HTMLElement), find('selection', HTMLElement), {
  // The natural size, because `cut` uses the area directly as source pixels, however large the
  // picture is displayed.
  size: () => ({ width: capture.naturalWidth, height: capture.naturalHeight }),
  onChange(area) {
    size.textContent = area ? `${area.width} x ${area.height}` : ''
  },
})

/** The chosen part of the picture as PNG, in Base64. */
function cut({ x, y, width, height }: CropArea): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')?.drawImage(capture, x, y, width, height, 0, 0, width, height)
  // The bare Base64 follows the comma of `data:image/png;base64,`, the prefix that is put in front
  // again for `capture.src`.
  return canvas.toDataURL('image/png').split(',')[1] ?? ''
}

function setBusy(isBusy: boolean) {
  // Cancel stays usable, so that the player can leave while a request is running.
  for (const button of form.querySelectorAll('button')) button.disabled = isBusy && button.id !== 'cancel'
}

async function finish(how: string) {
  const fields = new FormData(form)
  // A title of spaces alone becomes undefined, while a blank caption stays an empty string.
  const title = String(fields.get('title')).trim() || undefined
  const caption = String(fields.get('caption')).trim()
  const picture = crop.area && cut(crop.area)
  setBusy(true)
  hint.textContent = how === 'post' ? snip.posting : snip.saving
  // A rejected call counts as a failed answer without a message, so the form becomes usable again.
  const { ok, message } = await (
    how === 'post' ? bridge.post(caption, picture, title) : bridge.save(picture, title)
  ).catch(() => ({ ok: false, message: undefined }))
  if (ok) return // the host closes the window
  // The service explains itself to programs, not to players.
  hint.textContent = how === 'post' ? snip.postFailed : [snip.saveFailed, message].filter(Boolean).join(' ')
  setBusy(false)
}

form.addEventListener('submit', (event) => {
  event.preventDefault()
  // The submitter is null when no button caused the submission; that counts as saving.
  const button = event.submitter as HTMLButtonElement | null
  void finish(button?.value ?? 'save')
})
find('cancel', HTMLButtonElement).addEventListener('click', () => void bridge.cancel())
addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') void bridge.cancel()
})

const { pngBase64, canPost, chime } = await captured
capture.src = `data:image/png;base64,${pngBase64}`
find('post', HTMLButtonElement).hidden = !canPost
find('caption-field', HTMLElement).hidden = !canPost
if (!canPost) find('save', HTMLButtonElement).className = 'next'
if (chime) playChime()
