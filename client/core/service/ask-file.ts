/*
 * Fetches a file as a Blob through `responseTo`, because `ask` hands on only the data, while the
 * file's name stands in the `content-disposition` header. Without a usable name there, `fileName`
 * is undefined.
 */
import type { CallName } from '../../../shared/service/calls.ts'
import { responseTo, type AskOptions, type Question } from './ask.ts'
import { fileNameFromDisposition } from './file-name.ts'

/** Brings a file, with the name that the service gives it. */
export async function askFile<const Name extends CallName>(
  name: Name,
  question: Question<Name>,
  options: AskOptions = {},
): Promise<{ blob: Blob; fileName: string | undefined }> {
  const { data, headers } = await responseTo(name, question, { ...options, responseType: 'blob' })
  return { blob: data as Blob, fileName: fileNameFromDisposition(headers.get('content-disposition')) }
}
