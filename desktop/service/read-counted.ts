import { createReadStream } from 'node:fs'

export type OnSent = (sent: number, total: number) => void

const REPORT_EVERY_MS = 100
const CHANGED = 'File changed during upload'

/** Reads a file in pieces and reports the progress. Fails when the file's size has changed meanwhile. */
export async function* readCounted({ path, size }: { path: string; size: number }, onSent?: OnSent) {
  const step = Math.max(1, size / 100)
  let sent = 0
  let reported = 0
  let reportedAt = Date.now()
  for await (const chunk of createReadStream(path) as AsyncIterable<Buffer>) {
    sent += chunk.length
    if (sent > size) throw new Error(CHANGED)
    yield chunk
    if (sent - reported < step && Date.now() - reportedAt < REPORT_EVERY_MS) continue
    reported = sent
    reportedAt = Date.now()
    onSent?.(sent, size)
  }
  if (sent !== size) throw new Error(CHANGED)
}
