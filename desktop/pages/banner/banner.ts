import { BANNER_SIZE, bannerCells } from '../../../shared/banner-shape.ts'
import { playChime } from '../chime.ts'
import '../page.css'
import { bannerText, type ShownKey } from './banner-text.ts'
import './banner.css'

const STEPS = 8
const STEP_MS = 40
/** The host closes the window five seconds after its page has loaded. The banner's closing animation ends before. */
const LEAVE_AFTER_MS = 4_600

const byId = (id: string) => {
  const element = document.getElementById(id)
  if (!element) throw new Error(`the page has no #${id}`)
  return element
}
const banner = byId('banner')

function maskOf(share: number) {
  const canvas = Object.assign(document.createElement('canvas'), BANNER_SIZE)
  const context = canvas.getContext('2d')
  for (const { x, y, width, height } of bannerCells(share)) context?.fillRect(x, y, width, height)
  return `url(${canvas.toDataURL()})`
}
const masks = Array.from({ length: STEPS + 1 }, (_, step) => maskOf(step / STEPS))

/** Lets the banner appear from single pixels, or dissolve into them. */
function dissolve(steps: readonly number[]) {
  steps.forEach((step, index) =>
    setTimeout(() => {
      banner.style.maskImage = masks[step] ?? 'none'
      banner.style.visibility = 'visible'
    }, index * STEP_MS),
  )
}

function keyElement({ name, does }: ShownKey) {
  const element = (byId('key') as HTMLTemplateElement).content.cloneNode(true) as DocumentFragment
  element.querySelector('kbd')?.append(name)
  element.querySelector('span')?.append(does)
  return element
}

const query = new URLSearchParams(location.search)
const { title, detail = '', keys = [], isBad, isSaved } = bannerText(query)
byId('title').textContent = title
byId('detail').textContent = detail
byId('keys').replaceChildren(...keys.map(keyElement))
banner.dataset['news'] = isBad ? 'bad' : 'good'

/** Where windows can't be transparent, the host animates the shape of the window itself. */
const isCut = query.get('cut') === '1'
const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
const comingIn = isCalm || isCut ? [STEPS] : masks.map((_, step) => step)
await document.fonts.ready
dissolve(comingIn)
if (isSaved && query.get('chime') !== 'off') playChime()
if (query.get('persist') !== '1' && !isCut) setTimeout(dissolve, LEAVE_AFTER_MS, comingIn.toReversed())
