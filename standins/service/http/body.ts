import type { IncomingMessage } from 'node:http'
import { Refusal } from './refusal.ts'

const MAX_JSON_BYTES = 2 * 1024 * 1024
const MAX_FORM_BYTES = 110 * 1024 * 1024

/** The body's chunks. Stopping early leaves the connection open, so that the sender gets to read the answer. */
export const remaining = (request: IncomingMessage): AsyncIterable<Buffer> =>
  request.iterator({ destroyOnReturn: false })

export async function readBytes(request: IncomingMessage, limit: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of remaining(request)) {
    size += chunk.length
    if (size > limit) throw new Refusal(413, 'TOO_LARGE', `The body is larger than ${limit} bytes`)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** The parsed JSON body; an empty body reads as undefined. */
export async function readJson(request: IncomingMessage): Promise<unknown> {
  const text = (await readBytes(request, MAX_JSON_BYTES)).toString('utf8')
  if (!text.trim()) return undefined
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal(400, 'BAD_JSON', 'The body is not JSON')
  }
}

export async function readForm(request: IncomingMessage): Promise<FormData> {
  const type = request.headers['content-type'] ?? ''
  if (!/^(multipart\/form-data|application\/x-www-form-urlencoded)/i.test(type)) {
    throw new Refusal(415, 'NOT_A_FORM', 'The body must be a form')
  }
  const bytes = await readBytes(request, MAX_FORM_BYTES)
  try {
    return await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } }).formData()
  } catch {
    throw new Refusal(400, 'BAD_FORM', 'The form cannot be read')
  }
}

/** Reads the rest of a body and discards it. */
export function drain(request: IncomingMessage): void {
  if (!request.readableEnded) request.resume()
}
