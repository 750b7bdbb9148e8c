import { createReadStream } from 'node:fs'
import { sendStream } from './send-stream.ts'
import { aborted, failed, failureOf, type Failure } from './service-api.ts'

export type OnSent = (sent: number, total: number) => void

export interface OutgoingFile {
  path: string
  /** As measured before; the file must still have it. */
  size: number
  contentType: string
}

const REPORT_EVERY_MS = 100
const CHANGED = 'File changed during upload'

/** Reads the file, says how far it is, and fails when the file is no longer as long as it was. */
export async function* readCounted({ path, size }: Pick<OutgoingFile, 'path' | 'size'>, onSent?: OnSent) {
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

/** Streams a file from disk to an address that was given out for it. */
export async function sendFile(
  url: string,
  file: OutgoingFile,
  { signal, onSent }: { signal?: AbortSignal | undefined; onSent?: OnSent | undefined } = {},
): Promise<{ ok: true; status: number } | Failure> {
  if (signal?.aborted) return aborted()
  const { size, contentType } = file
  const headers = { 'Content-Type': contentType, 'Content-Length': size, 'x-amz-acl': 'public-read' }
  try {
    const { status, text } = await sendStream(
      url,
      { method: 'PUT', headers, content: readCounted(file, onSent) },
      signal,
    )
    if (status < 200 || status >= 300) return failed(text.slice(0, 200), status)
    onSent?.(size, size)
    return { ok: true, status }
  } catch (error) {
    return failureOf(error, signal)
  }
}
