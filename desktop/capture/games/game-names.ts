/*
 * Spells out known short names, so "CS:GO" becomes "Counter-Strike: Global Offensive".
 */
import { nameKeyOf } from '../../../shared/game-title.ts'

const aliases = new Map([
  ['cs2', 'Counter-Strike 2'],
  ['csgo', 'Counter-Strike: Global Offensive'],
])

export const fullNameOf = (name: string) => aliases.get(nameKeyOf(name)) ?? name
