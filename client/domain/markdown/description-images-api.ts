import { ask } from '../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'

export const useDescriptionImageApi = () => ({
  /** For pictures inside texts that players write. Answers the stored picture's address, or fails after a line in the log. */
  uploadDescriptionImage: (file: File) =>
    logged(
      ask('POST /api/descriptions/images', { form: { file } }, { needs: '', timeoutMs: LONG_TIMEOUT_MS }),
      'Error uploading description image:',
    ),
})
