import type { CaptionCanvas } from '../../../shared/captions/drawn-captions.ts'

const SVG = 'http://www.w3.org/2000/svg'
/** Characters that XML forbids: control characters and unpaired surrogates. */
const UNWRITABLE = /[\p{Cs}\uFFFE\uFFFF]|[^\P{Cc}\t\n]/gu

/**
 * Draws an element as a picture. This happens outside of the page, so styles must be inline and fonts are passed in.
 */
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
