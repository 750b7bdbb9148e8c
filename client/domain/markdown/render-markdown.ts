import createPurifier from 'dompurify'
import { Marked } from 'marked'
import { readSpacedLink } from './spaced-links.ts'

const FORM_PARTS = ['form', 'input', 'textarea', 'select', 'option', 'optgroup', 'button', 'fieldset', 'label']

const parser = new Marked({
  breaks: true,
  gfm: true,
  tokenizer: {
    link(source) {
      return readSpacedLink(this.lexer, source)
    },
  },
})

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

/** With the client's own classes, or as an open dialog, a text could lie over the whole window and take every click. */
const RULES = {
  USE_PROFILES: { html: true },
  FORBID_TAGS: ['style', 'dialog', ...FORM_PARTS],
  FORBID_ATTR: ['class', 'id', 'popover'],
  ALLOW_DATA_ATTR: false,
}

/** Turns Markdown into HTML that is safe to show, whoever wrote it. */
export const renderMarkdown = (text: string): string => purifier.sanitize(parser.parse(text, { async: false }), RULES)
