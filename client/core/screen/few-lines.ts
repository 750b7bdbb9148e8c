const MOST_LINES = 30

/** What a player wrote, without the empty lines that would fill everybody else's screen. */
export function fewLines(text: string): string {
  const lines = text.replaceAll(/\n\s*\n/g, '\n\n').split('\n')
  const last = MOST_LINES - 1
  return lines.length > MOST_LINES
    ? [...lines.slice(0, last), lines.slice(last).join(' ')].join('\n')
    : lines.join('\n')
}
