/**
 * Cuts a byte stream into frames and hands them on one at a time, as the caller asks for them.
 * Fields that a frame lacks are empty strings.
 */
export interface EventFrame {
  /** Empty for an ordinary event. */
  name: string
  id: string
  data: string
}

/**
 * Comment lines such as `: welcome` don't match and are passed over.
 */
const FIELD = /^(data|id|event):(.*)$/

function readFrame(text: string): EventFrame {
  const fields: Record<string, string> = {}
  for (const line of text.split('\n')) {
    const [, field, value = ''] = FIELD.exec(line) ?? []
    if (field) fields[field] = value.trim()
  }
  return { name: fields['event'] ?? '', id: fields['id'] ?? '', data: fields['data'] ?? '' }
}

/** Reads the frames of a server-sent event stream, which a blank line parts. */
export async function* readEventFrames(body: ReadableStream<Uint8Array>, onActivity: () => void) {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let rest = ''
  try {
    while (true) {
      const { done, value } = await reader.read()
      if (done) return
      onActivity()
      // A character or line break may be cut between two chunks; the decoder keeps half
      // characters, and `rest` the unfinished frame.
      const frames = (rest + decoder.decode(value, { stream: true })).replaceAll('\r\n', '\n').split('\n\n')
      rest = frames.pop() ?? ''
      for (const frame of frames) yield readFrame(frame)
    }
  } finally {
    // Also runs when the caller leaves its loop early.
    void reader.cancel().catch(() => {})
  }
}
