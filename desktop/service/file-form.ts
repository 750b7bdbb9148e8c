/*
 * Builds a multipart form as a stream, so that a file on disk is never held in memory as a whole.
 * The body is head, file and tail, and their sizes are added up beforehand for `content-length`.
 * The content can be read once; a second try needs a new form.
 */
import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { readCounted } from './read-counted.ts'

interface NamedFile {
  name: string
  contentType: string
}
export interface DiskFile extends NamedFile {
  path: string
}
export type FormFile = DiskFile | (NamedFile & { bytes: Uint8Array })

/** A form whose file is read while it is sent. */
export interface StreamedForm {
  content: AsyncIterable<Uint8Array>
  headers: Record<string, string>
}

/**
 * A quote or line break would end the header early, so `a"b.mp4` becomes `a%22b.mp4`.
 */
const quoted = (name: string) => name.replace(/["\r\n]/g, (character) => encodeURIComponent(character))

/** A form with a file and some texts. */
export async function fileForm(
  file: FormFile,
  texts: Readonly<Record<string, string | number | undefined>>,
): Promise<StreamedForm> {
  // This size is promised in the headers, so `readCounted` fails if the file no longer has it when
  // it is sent.
  const size = 'path' in file ? (await stat(file.path)).size : file.bytes.length
  const boundary = `kestova-${randomUUID()}`
  const part = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"`
  // A buffer, because its length counts bytes, where a string's would count a name like `é.mp4`
  // too short.
  const head = Buffer.from(
    `${part('file')}; filename="${quoted(file.name)}"\r\nContent-Type: ${file.contentType}\r\n\r\n`,
  )
  const fields = Object.entries(texts)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${part(name)}\r\n\r\n${value}\r\n`)
  // The first line break ends the file's bytes, which bring none of their own.
  const tail = Buffer.from(`\r\n${fields.join('')}--${boundary}--\r\n`)

  async function* content() {
    yield head
    if ('path' in file) yield* readCounted({ path: file.path, size })
    else yield file.bytes
    yield tail
  }
  return {
    content: content(),
    headers: {
      'content-type': `multipart/form-data; boundary=${boundary}`,
      'content-length': String(head.length + size + tail.length),
    },
  }
}
