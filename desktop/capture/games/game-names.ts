const aliases = new Map([
  ['cs2', 'Counter-Strike 2'],
  ['csgo', 'Counter-Strike: Global Offensive'],
])

/** Two spellings of a game's name are the same when they agree in this form. */
export const nameKeyOf = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

export const fullNameOf = (name: string) => aliases.get(nameKeyOf(name)) ?? name
