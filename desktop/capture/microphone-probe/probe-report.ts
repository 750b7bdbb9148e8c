/*
 * Turns the rows of a probe run into a verdict and a table, then writes them as JSON and as
 * Markdown. Both files take their verdict from `winnerOf`, so they cannot disagree, and the log
 * shows the same table as the Markdown.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'

export interface ProbedTrack {
  index: number
  codec: string
  channels?: number
  title?: string
  loudnessLufs?: number
}

/** What one way to record has come to. */
export interface ProbeRow {
  id: string
  label: string
  armed: boolean
  captured: boolean
  filePath?: string
  error?: string
  containerFormat?: string
  audioTrackCount?: number
  audioTracks?: ProbedTrack[]
}

/**
 * More than one audio stream counts as success, whatever its loudness. The first such row wins:
 * counts of 1, 2 and 3 pick the second. A row that was never probed counts as 0.
 */
const winnerOf = (rows: readonly ProbeRow[]) =>
  rows.find(({ captured, audioTrackCount = 0 }) => captured && audioTrackCount > 1)

const yesNo = (value: boolean) => (value ? 'yes' : 'no')

/**
 * Gives text such as `#1 aac/2ch "Mic" -23.4 LUFS`; unknown parts are left out.
 */
function trackText({ index, codec, channels, title, loudnessLufs }: ProbedTrack) {
  const sound = channels === undefined ? codec : `${codec}/${channels}ch`
  const name = title ? ` "${title}"` : ''
  return `#${index} ${sound}${name}${loudnessLufs === undefined ? '' : ` ${loudnessLufs} LUFS`}`
}

function tableOf(rows: readonly ProbeRow[]): string {
  const body = rows.map(({ id, armed, captured, containerFormat, audioTrackCount, audioTracks, error }) => {
    // The filter also drops the empty text of a clip without audio tracks, so no stray dash is
    // left.
    const notes = [error, audioTracks?.map(trackText).join('; ')].filter(Boolean).join(' — ')
    // A question mark means that the streams were never counted; 0 and 1 both give "no".
    const isIsolated = audioTrackCount === undefined ? '?' : yesNo(audioTrackCount > 1)
    const values = [id, yesNo(armed), yesNo(captured), containerFormat ?? '—', audioTrackCount ?? '?', isIsolated]
    // A pipe or line break in an error message would otherwise split the table row.
    return [...values, notes || '—'].map((value) =>
      String(value)
        .replaceAll('|', '\\|')
        .replace(/[\r\n]+/g, ' '),
    )
  })
  const head = ['cell', 'armed', 'captured', 'container', 'audio tracks', 'mic isolated', 'notes']
  return [head, head.map(() => '---'), ...body].map((row) => `| ${row.join(' | ')} |`).join('\n')
}

function reportText(microphone: string, rows: readonly ProbeRow[]): string {
  const winner = winnerOf(rows)
  const verdict = winner ? `PASS via \`${winner.id}\`` : 'FAIL — no cell kept the mic on its own track'
  // Markdown needs the blank lines to keep the table apart from the paragraphs around it.
  return ['# Mic track isolation spike', `Microphone: ${microphone}`, tableOf(rows), `Verdict: ${verdict}`].join('\n\n')
}

/** Writes what came out of it for programs and for people, and says it in the log. */
export async function writeReport(folder: string, microphone: string, rows: readonly ProbeRow[]): Promise<void> {
  const winner = winnerOf(rows)
  const verdict = { passed: winner !== undefined, ...(winner && { winner }) }
  await writeFile(join(folder, 'mic-track-spike.json'), JSON.stringify({ mic: microphone, rows, verdict }, null, 2))
  await writeFile(join(folder, 'mic-track-spike.md'), reportText(microphone, rows))
  console.log(`[mic-spike]\n${tableOf(rows)}`)
}
