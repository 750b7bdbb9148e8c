/*
 * Supplies the wording of notifications in seven languages, read from the client's own translation
 * files. When the module loads, each language's notices and achievements are merged into one table
 * keyed by notice name. `noticeTexts` then picks a table by locale, falls back to English, and
 * fills the placeholders.
 */
import germanAchievements from '../../../client/i18n/de-DE/achievements.json' with { type: 'json' }
import german from '../../../client/i18n/de-DE/notices.json' with { type: 'json' }
import englishAchievements from '../../../client/i18n/en-US/achievements.json' with { type: 'json' }
import english from '../../../client/i18n/en-US/notices.json' with { type: 'json' }
import spanishAchievements from '../../../client/i18n/es-ES/achievements.json' with { type: 'json' }
import spanish from '../../../client/i18n/es-ES/notices.json' with { type: 'json' }
import frenchAchievements from '../../../client/i18n/fr-FR/achievements.json' with { type: 'json' }
import french from '../../../client/i18n/fr-FR/notices.json' with { type: 'json' }
import japaneseAchievements from '../../../client/i18n/ja-JP/achievements.json' with { type: 'json' }
import japanese from '../../../client/i18n/ja-JP/notices.json' with { type: 'json' }
import portugueseAchievements from '../../../client/i18n/pt-BR/achievements.json' with { type: 'json' }
import portuguese from '../../../client/i18n/pt-BR/notices.json' with { type: 'json' }
import chineseAchievements from '../../../client/i18n/zh-CN/achievements.json' with { type: 'json' }
import chinese from '../../../client/i18n/zh-CN/notices.json' with { type: 'json' }

/**
 * The English catalogue sets the type, so the codes follow that file.
 */
type Achievements = (typeof englishAchievements)['catalog']
export type AchievementCode = keyof Achievements
export type NoticeName = keyof typeof english | AchievementCode

/** The texts of a notification. It has a title, or a summary that follows a name, as in "liked your post". */
type NoticeTexts = Readonly<Partial<Record<'title' | 'subject' | 'summary' | 'body' | 'link', string>>>
type Language = Readonly<Record<NoticeName, NoticeTexts>>

/**
 * Turns each achievement into a notice whose body is its description. The achievements are spread
 * last, so a code equal to a notice's name would replace that notice. The cast is needed because
 * `Object.fromEntries` forgets the exact keys.
 */
function languageOf(notices: typeof english, { catalog }: { catalog: Achievements }) {
  const earned = Object.entries(catalog).map(([code, { title, description }]) => [code, { title, body: description }])
  return { ...notices, ...Object.fromEntries(earned) } as Language
}

/**
 * Kept out of the map because it is the fallback for every locale that the map doesn't hold.
 */
const inEnglish = languageOf(english, englishAchievements)
const languages = new Map([
  ['de', languageOf(german, germanAchievements)],
  ['es', languageOf(spanish, spanishAchievements)],
  ['fr', languageOf(french, frenchAchievements)],
  ['ja', languageOf(japanese, japaneseAchievements)],
  ['pt', languageOf(portuguese, portugueseAchievements)],
  ['zh', languageOf(chinese, chineseAchievements)],
])

/**
 * The texts of a notification, with their placeholders filled in. `locale` is a language, with or without a country:
 * "de", "de-AT".
 */
export function noticeTexts(locale: string, name: NoticeName, values: Readonly<Record<string, string>> = {}) {
  // Only the first two letters count: "de-AT" finds "de", while "en-GB" and "it" get English. The
  // match is case-sensitive, so "DE" gets English too. `any` holds the texts that all notices
  // share.
  const { [name]: texts, any } = languages.get(locale.slice(0, 2)) ?? inEnglish
  // A notice's own texts override those in `any`. With `{ name: 'Ana' }`, "{name} and {other}"
  // becomes "Ana and {other}": a placeholder without a value stays visible. Filled-in values
  // aren't searched for placeholders again.
  const filled = Object.entries({ ...any, ...texts }).map(([part, text]) => [
    part,
    text.replace(/\{(\w+)\}/g, (gap, key: string) => values[key] ?? gap),
  ])
  return Object.fromEntries(filled) as NoticeTexts & { link: string }
}
