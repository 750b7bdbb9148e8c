import { nameKeyOf } from '../../../shared/game-title.ts'

const KATAKANA = /[\u30a1-\u30f6]/g
const TO_HIRAGANA = 0x60

const hiraganaOf = (katakana: string) => String.fromCharCode(katakana.charCodeAt(0) - TO_HIRAGANA)

/** Removes accents and capitals, and writes all kana as hiragana, because people do so when they search. */
export const plainText = (text: string) =>
  text.normalize('NFKD').replaceAll(/\p{M}/gu, '').toLowerCase().replaceAll(KATAKANA, hiraganaOf)

/** Names are also found without their spaces and signs: "okto 9" finds "okto_9". */
export const plainName = (name: string) => nameKeyOf(plainText(name))
