/** In ROT13, so that nobody has to read them. */
const BLOCKED_NAMES = 'snt pbba puvax fcvp xvxr qlxr tbbx jbc'
const BLOCKED_PARTS =
  'avttre avttn snttbg genaal ergneq jrgonpx entunrq gbjryurnq uvgyre fvrturvy juvgrcbjre xhxyhkxyna ubybubnk ' +
  'furznyr wvtnobb cbepuzbaxrl mvccreurnq pnzrywbpxrl tnfgurwrjf'

const LOOK_ALIKES: Readonly<Record<string, string>> = {
  0: 'o',
  1: 'i',
  3: 'e',
  4: 'a',
  5: 's',
  6: 'g',
  7: 't',
  8: 'b',
  9: 'g',
  '@': 'a',
  $: 's',
  '!': 'i',
}

const A = 97
/**
 * Shifts each small letter 13 places round the alphabet: for n, (110 - 97 + 13) % 26 is 0, which
 * gives a. Spaces pass unchanged and then separate the words.
 */
const decode = (words: string) =>
  words.replace(/[a-z]/g, (letter) => String.fromCharCode(A + ((letter.charCodeAt(0) - A + 13) % 26))).split(' ')

const blockedNames = new Set(decode(BLOCKED_NAMES))
const blockedParts = decode(BLOCKED_PARTS)

/** What is read where signs stand for letters, as in "ADM1N". */
export const readSigns = (text: string) => text.toLowerCase().replace(/[^a-z]/g, (sign) => LOOK_ALIKES[sign] ?? sign)

export function isOffensiveName(name: string): boolean {
  const plain = readSigns(name)
  // A blocked name counts only as the whole text, so longer words that contain it pass; a blocked
  // part counts anywhere in the text.
  return blockedNames.has(plain) || blockedParts.some((part) => plain.includes(part))
}
