import { cleanLinks } from '../../domain/markdown/render-markdown.ts'
import type { NewsArticle, NewsDigest } from './digest.ts'

/** The characters by which the script of a title is recognised. The first match counts. */
const SCRIPTS = {
  japanese: /[\u3040-\u30ff\u31f0-\u31ff]/,
  korean: /[\uac00-\ud7af]/,
  han: /[\u4e00-\u9fff]/,
  cyrillic: /[\u0400-\u04ff]/,
  arabic: /[\u0600-\u06ff]/,
  hebrew: /[\u0590-\u05ff]/,
  thai: /[\u0e00-\u0e7f]/,
  latin: /[A-Za-z\u00c0-\u024f]/,
}
type Script = keyof typeof SCRIPTS
const SCRIPT_NAMES = Object.keys(SCRIPTS) as Script[]

/** The scripts that readers of each language know, besides Latin letters. */
const READ_IN: Readonly<Record<string, readonly Script[]>> = {
  ja: ['japanese', 'han'],
  zh: ['han'],
  ko: ['korean', 'han'],
  ar: ['arabic'],
  he: ['hebrew'],
  ru: ['cyrillic'],
  uk: ['cyrillic'],
  bg: ['cyrillic'],
  th: ['thai'],
}

const scriptOf = (text: string) => SCRIPT_NAMES.find((name) => SCRIPTS[name].test(text))

function suits(locale: string, { title }: NewsArticle) {
  const script = scriptOf(title)
  const [language = ''] = locale.toLowerCase().split('-')
  return !script || script === 'latin' || (READ_IN[language] ?? []).includes(script)
}

const lengthOf = ({ title, summary }: NewsArticle) => title.length + (summary?.length ?? 0)

/** The articles that the player can read, longest first. If there are none, all of them. */
export function articlesFor(locale: string, articles: readonly NewsArticle[]): readonly NewsArticle[] {
  const readable = articles.filter((article) => suits(locale, article))
  return (readable.length > 0 ? readable : articles).toSorted((a, b) => lengthOf(b) - lengthOf(a))
}

export const gameKeyOf = ({ gameId, externalGameId, gameTitle }: NewsArticle) =>
  gameId || externalGameId || gameTitle || ''

const MOST_LETTERS = 280

/** Cuts a text between two words. Languages without spaces between words are cut anywhere. */
export function cutSummary(summary: string | null | undefined): string {
  const text = summary ?? ''
  if (text.length <= MOST_LETTERS) return text
  const start = text.slice(0, MOST_LETTERS)
  const end = start.lastIndexOf(' ')
  return `${end > MOST_LETTERS / 2 ? start.slice(0, end) : start}…`
}

/** A part of the newsletter. It is about one game, unless it is the introduction. */
export interface NewsSection {
  readonly key: string
  readonly game?: { readonly title: string; readonly picture: string | undefined }
  /** Sanitised HTML that only contains text and links. */
  readonly html?: string
  readonly articles: readonly NewsArticle[]
}

const gameOf = (article: NewsArticle | undefined) => ({
  title: article?.gameTitle ?? '',
  picture: article?.imageUrl || article?.gameCoverUrl || undefined,
})

function proseSections({ prose, coveredGameIds, articles }: NewsDigest): NewsSection[] {
  const text = prose ?? ''
  const paragraphs = text.split(/\n\s*\n/.test(text) ? /\n\s*\n/ : '\n').flatMap((part) => part.trim() || [])
  return paragraphs.map((paragraph, index) => {
    const id = coveredGameIds[index]
    const article = articles.find(({ gameId, externalGameId }) => gameId === id || externalGameId === id)
    return { key: String(index), html: cleanLinks(paragraph), articles: [], ...(id && { game: gameOf(article) }) }
  })
}

/** The digest's own text if it has one, otherwise its articles by game. */
export function newsletterOf(digest: NewsDigest, articles: readonly NewsArticle[]): readonly NewsSection[] {
  const written = proseSections(digest)
  if (written.length > 0) return written
  return Array.from(new Set(articles.map(gameKeyOf)), (key) => {
    const ofGame = articles.filter((article) => gameKeyOf(article) === key)
    return { key, game: gameOf(ofGame[0]), articles: ofGame }
  })
}
