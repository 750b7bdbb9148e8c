const COMMAS: Readonly<Record<string, string>> = { ja: '、', zh: '，' }

/** "Today, 8:05 PM": texts one after the other, with the comma of the language. */
export const joinTexts = (texts: readonly string[], locale: string) => texts.join(COMMAS[locale.slice(0, 2)] ?? ', ')
