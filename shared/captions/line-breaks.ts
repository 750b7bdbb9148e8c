/** A line may go on below from here, though nothing is to be seen. */
export const LINE_BREAK = '\u200B'

/** Scripts that write no space between words. */
const UNSPACED = String.raw`[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}]`
const MAY_END = String.raw`[^\s\p{Ps}\p{Pi}]`
const MAY_BEGIN = String.raw`[^\s\p{M}\p{Pe}\p{Pf}\p{Po}ー〜々ゝゞヽヾぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ]`
const BREAKS = new RegExp(`(?<=${MAY_END})(?=${MAY_BEGIN})(?:(?<=${UNSPACED})|(?=${UNSPACED}))`, 'gu')

/** Marks where long lines of Japanese and Chinese may break, so that page and media tool break them alike. */
export const markLineBreaks = (text: string) => text.replaceAll(BREAKS, LINE_BREAK)

const BEGINNING = new RegExp(`^${MAY_BEGIN}`, 'u')
/** False for what belongs to the letter or the word before it. */
export const mayBeginLine = (text: string) => BEGINNING.test(text)
