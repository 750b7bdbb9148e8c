import { primaryReasonOf, type ClipFailure, type ClipFailureReport } from './clip-failures.ts'

/** The report as Markdown that can be sent to others. Doesn't contain the player's name. */
export const clipFailureMarkdown = (report: ClipFailureReport): string =>
  [
    `# Clip failure report: ${primaryReasonOf(report)}`,
    [`- report: ${report.reportId}`, `- sent: ${report.createdAt}`, `- status: ${report.status}`].join('\n'),
    ...(report.note ? ['## What the player says', block(report.note)] : []),
    ...report.events.flatMap(eventParts),
  ].join('\n\n') + '\n'

function eventParts({ id: _id, reason, logTail, ...facts }: ClipFailure, index: number) {
  const lines = Object.entries(facts).flatMap(([name, value]) =>
    value === undefined ? [] : [`- ${name}: ${typeof value === 'string' ? oneLine(value) : JSON.stringify(value)}`],
  )
  const log = logTail.map(({ at, level, message }) => `[${at}] ${level} ${message}`).join('\n')
  return [`## Failure ${index + 1}: ${reason}`, lines.join('\n'), ...(log ? [block(log)] : [])]
}

const oneLine = (text: string) => text.replaceAll(/\s+/g, ' ')

/** A code block. Its fence is longer than any backticks in the text. */
function block(text: string) {
  const longest = Math.max(2, ...Array.from(text.matchAll(/`+/g), ([ticks]) => ticks.length))
  const fence = '`'.repeat(longest + 1)
  return `${fence}text\n${text}\n${fence}`
}
