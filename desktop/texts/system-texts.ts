import german from '../../client/i18n/de-DE/system.json' with { type: 'json' }
import english from '../../client/i18n/en-US/system.json' with { type: 'json' }
import spanish from '../../client/i18n/es-ES/system.json' with { type: 'json' }
import french from '../../client/i18n/fr-FR/system.json' with { type: 'json' }
import japanese from '../../client/i18n/ja-JP/system.json' with { type: 'json' }
import portuguese from '../../client/i18n/pt-BR/system.json' with { type: 'json' }
import chinese from '../../client/i18n/zh-CN/system.json' with { type: 'json' }

/** What the system shows in Kestova's name: the tray's menu, questions and notices. */
export type SystemTexts = typeof english

const languages = new Map<string, SystemTexts>([
  ['de', german],
  ['es', spanish],
  ['fr', french],
  ['ja', japanese],
  ['pt', portuguese],
  ['zh', chinese],
])

/** `locale` is a language, with or without a country: "de", "de-AT". */
export const systemTextsIn = (locale: string): SystemTexts => languages.get(locale.slice(0, 2)) ?? english
