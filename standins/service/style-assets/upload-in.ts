import { Refusal } from '../http/refusal.ts'

/** The file in the form's field "file". */
export function uploadIn(form: FormData): File {
  const upload = form.get('file')
  if (!(upload instanceof File) || upload.size === 0) throw new Refusal(400, 'EMPTY', 'There is no file')
  return upload
}
