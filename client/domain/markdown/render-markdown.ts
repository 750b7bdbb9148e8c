import createPurifier from 'dompurify'
import { parseMarkdown } from '../../../shared/markdown/parse-markdown.ts'

const FORM_PARTS = ['form', 'input', 'textarea', 'select', 'option', 'optgroup', 'button', 'fieldset', 'label']

const purifier = createPurifier(window)
purifier.addHook('afterSanitizeAttributes', (element) => {
  if (element instanceof HTMLElement && element.hasAttribute('style')) {
    const { color } = element.style
    element.removeAttribute('style')
    if (color) element.style.color = color
  }
  if (element instanceof HTMLAnchorElement && element.origin !== location.origin) {
    element.target = '_blank'
    element.rel = 'noopener noreferrer'
  }
})

/** No classes and no dialogs: with them, a text could cover the whole window and catch all clicks. */
const RULES = {
  USE_PROFILES: { html: true },
  FORBID_TAGS: ['style', 'dialog', ...FORM_PARTS],
  FORBID_ATTR: ['class', 'id', 'popover'],
  ALLOW_DATA_ATTR: false,
}

/** Leaves of HTML from elsewhere what is safe to show, whoever wrote it. */
export const cleanHtml = (html: string): string => purifier.sanitize(html, RULES)

/** Leaves of HTML from elsewhere only its words and its links. */
export const cleanLinks = (html: string): string =>
  purifier.sanitize(html, { ALLOWED_TAGS: ['a'], ALLOWED_ATTR: ['href'], ALLOW_DATA_ATTR: false })

/** Turns Markdown into HTML that is safe to show. */
export const renderMarkdown = (text: string): string => cleanHtml(parseMarkdown(text))
