import { createWriteStream, openAsBlob } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { Refusal } from './refusal.ts'

const MAX_JSON_BYTES = 2 * 1024 * 1024
/** Of a form without files. Each of its fields takes much more room in memory. */
const MAX_FIELDS_BYTES = 100_000
const MAX_FORM_BYTES = 110 * 1024 * 1024
const MOST_FIELDS = 100
/** Of a field in a form: its name, and a file's name and type. */
const MOST_HEAD_BYTES = 4096
/** Browsers stay below this. Searching a crafted body for a longer one can take minutes. */
const MOST_BOUNDARY_LETTERS = 70

const tooLarge = (limit: number) => new Refusal(413, 'TOO_LARGE', `The body is larger than ${limit} bytes`)
const unreadable = () => new Refusal(400, 'BAD_FORM', 'The form cannot be read')

/** The body's chunks. Stopping early leaves the connection open, so that the sender gets to read the answer. */
export const remaining = (request: IncomingMessage): AsyncIterable<Buffer> =>
  request.iterator({ destroyOnReturn: false })

export async function readBytes(request: IncomingMessage, limit: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of remaining(request)) {
    size += chunk.length
    if (size > limit) throw tooLarge(limit)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

export const readText = async (request: IncomingMessage): Promise<string> =>
  (await readBytes(request, MAX_JSON_BYTES)).toString('utf8')

/** The parsed text of a JSON body; an empty body reads as undefined. */
export function parseJson(text: string): unknown {
  if (!text.trim()) return undefined
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal(400, 'BAD_JSON', 'The body is not JSON')
  }
}

/**
 * Reads a form. Its files stay on the disk at `workPath`, because each copy of a large one in memory would keep all
 * others waiting.
 */
export async function readForm(request: IncomingMessage, workPath: string): Promise<FormData> {
  const type = request.headers['content-type'] ?? ''
  const form = new FormData()
  if (/^application\/x-www-form-urlencoded/i.test(type)) {
    for (const [name, value] of new URLSearchParams((await readBytes(request, MAX_FIELDS_BYTES)).toString('utf8')))
      form.append(name, value)
    return form
  }
  const boundary = /^multipart\/form-data;.*\bboundary="?([^\s";]+)/i.exec(type)?.[1]
  if (!boundary || boundary.length > MOST_BOUNDARY_LETTERS)
    throw new Refusal(415, 'NOT_A_FORM', 'The body must be a form')
  const mark = Buffer.from(`\r\n--${boundary}`)
  const places = await storeForm(request, mark, workPath)
  const body = await openAsBlob(workPath)
  const after = (place = 0) => place + mark.length
  if ((await body.slice(after(places.at(-1)), after(places.at(-1)) + 2).text()) !== '--') throw unreadable()
  for (const [index, end] of places.slice(1).entries()) {
    const part = body.slice(after(places[index]), end)
    const start = Buffer.from(await part.slice(0, MOST_HEAD_BYTES).arrayBuffer())
    const headEnd = start.indexOf('\r\n\r\n')
    const head = start.subarray(0, Math.max(0, headEnd)).toString('utf8')
    const [name, filename] = [/\bname="([^"]*)"/i, /\bfilename="([^"]*)"/i].map((field) => field.exec(head)?.[1])
    if (name === undefined) throw unreadable()
    const content = part.slice(headEnd + 4)
    if (filename !== undefined) {
      const contentType = /^content-type: *(.+)$/im.exec(head)?.[1]?.trim() ?? 'text/plain'
      form.append(name, new File([content], decodeName(filename), { type: contentType }))
    } else if (content.size > MAX_JSON_BYTES) throw tooLarge(MAX_JSON_BYTES)
    else form.append(name, await content.text())
  }
  return form
}

/** Forms contain these characters of file names like this. */
const decodeName = (name: string) => name.replace(/%(?:22|0D|0A)/gi, decodeURIComponent)

/** Writes the body to the disk, and returns where in it the marks between the fields are. */
async function storeForm(request: IncomingMessage, mark: Buffer, workPath: string) {
  const places: number[] = []
  async function* search() {
    let size = 0
    let rest = Buffer.from('\r\n') // which the first mark lacks
    for await (const chunk of remaining(request)) {
      const seen = Buffer.concat([rest, chunk])
      const start = size - rest.length
      for (let at = seen.indexOf(mark); at >= 0; at = seen.indexOf(mark, at + 1)) {
        if (places.push(start + at) > MOST_FIELDS) throw unreadable()
      }
      rest = seen.subarray(Math.max(0, seen.length - mark.length + 1))
      size += chunk.length
      if (size > MAX_FORM_BYTES) throw tooLarge(MAX_FORM_BYTES)
      yield chunk
    }
  }
  await pipeline(search(), createWriteStream(workPath))
  return places
}

/** Reads the rest of a body and discards it. */
export function drain(request: IncomingMessage): void {
  if (!request.readableEnded) request.resume()
}
