import { type OnSent, readCounted } from './read-counted.ts'
import { sendStream } from './send-stream.ts'
import { aborted, answerOf, failureOf, type Failure } from './service-api.ts'

export type { OnSent } from './read-counted.ts'

interface OutgoingFile {
  path: string
  /** As measured before; the file must still have it. */
  size: number
  contentType: string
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
    const answer = answerOf(status, text)
    if (!answer.ok) return answer
    onSent?.(size, size)
    return { ok: true, status }
  } catch (error) {
    return failureOf(error, signal)
  }
}
