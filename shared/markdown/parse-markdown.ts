import { Marked } from 'marked'
import { readSpacedLink } from './spaced-links.ts'

const parser = new Marked({
  breaks: true,
  gfm: true,
  tokenizer: {
    link(source) {
      return readSpacedLink(this.lexer, source)
    },
  },
  renderer: {
    /** A picture on a line of its own has its title below. */
    paragraph({ tokens }) {
      const [picture, ...others] = tokens
      if (picture?.type !== 'image' || !picture['title'] || others.length > 0) return false
      const { title } = picture as { title: string }
      const caption = this.parser.parseInline([{ type: 'text', raw: title, text: title }])
      return `<figure>${this.parser.parseInline([{ ...picture, title: null }])}<figcaption>${caption}</figcaption></figure>\n`
    },
  },
})

/** Turns Markdown into HTML as its writer meant it: clean it before it is shown. */
export const parseMarkdown = (text: string): string => parser.parse(text, { async: false })

/** The pieces that a text is made of. */
export const piecesOf = (text: string) => parser.lexer(text)
