import type { CaptionCanvas } from '../../../shared/captions/drawn-captions.ts'

const SVG = 'http://www.w3.org/2000/svg'
/** What no XML file may hold: controls, and halves of letters. */
const UNWRITABLE = /[\p{Cs}\uFFFE\uFFFF]|[^\P{Cc}\t\n]/gu

/** A picture of an element, which must bring its looks along: no style sheet and no font of the page is seen there. */
export async function pictureOf(element: HTMLElement, { fonts, language }: CaptionCanvas): Promise<HTMLImageElement> {
  const { offsetWidth: width, offsetHeight: height } = element
  const looks = document.createElement('style')
  looks.textContent = fonts
    .map(
      ({ family, weight, data }) =>
        `@font-face { font-family: ${JSON.stringify(family)}; font-weight: ${weight}; src: url(data:font/ttf;base64,${data}) }`,
    )
    .join('')
  const copy = document.createElement('div')
  copy.lang = language
  copy.append(looks, element.cloneNode(true))
  const content = new XMLSerializer().serializeToString(copy).replaceAll(UNWRITABLE, '')
  const drawing = `<svg xmlns="${SVG}" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${content}</foreignObject></svg>`
  const picture = new Image()
  picture.src = `data:image/svg+xml,${encodeURIComponent(drawing)}`
  await picture.decode()
  return picture
}
