const MOST_LINES = 30
/** Lines of letters that draw nothing are empty, too. */
const EMPTY_LINES = /\n[\s\p{Default_Ignorable_Code_Point}\u2800]*\n/gu

/** What a player wrote, without the empty lines that would fill everybody else's screen. */
export function fewLines(text: string): string {
  const lines = text.replaceAll(EMPTY_LINES, '\n\n').split('\n')
  const last = MOST_LINES - 1
  return lines.length > MOST_LINES
    ? [...lines.slice(0, last), lines.slice(last).join(' ')].join('\n')
    : lines.join('\n')
}
