import { randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'

export interface FormFile {
  path: string
  name: string
  contentType: string
}

/** A request's body that is read while it is sent. */
export interface StreamedBody {
  content: AsyncIterable<Uint8Array>
  headers: Record<string, string>
}

const quoted = (name: string) => name.replace(/["\r\n]/g, (character) => encodeURIComponent(character))

/**
 * A form with a file and some texts. The platform's own forms would hold the whole file in memory while they are sent.
 */
export async function fileForm(
  file: FormFile,
  texts: Readonly<Record<string, string | number>>,
): Promise<StreamedBody> {
  const { size } = await stat(file.path)
  const boundary = `kestova-${randomUUID()}`
  const part = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"`
  const head = Buffer.from(
    `${part('file')}; filename="${quoted(file.name)}"\r\nContent-Type: ${file.contentType}\r\n\r\n`,
  )
  const fields = Object.entries(texts).map(([name, value]) => `${part(name)}\r\n\r\n${value}\r\n`)
  const tail = Buffer.from(`\r\n${fields.join('')}--${boundary}--\r\n`)

  async function* content() {
    yield head
    yield* createReadStream(file.path) as AsyncIterable<Buffer>
    yield tail
  }
  return {
    content: content(),
    headers: {
      'content-type': `multipart/form-data; boundary=${boundary}`,
      // A file that has grown or shrunk meanwhile makes the request fail.
      'content-length': String(head.length + size + tail.length),
    },
  }
}
