import { api, authMultipartConfig } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'

export const useDescriptionImageApi = () => ({
  /** For pictures inside texts that players write. Answers the stored picture's address. */
  uploadDescriptionImage(file: File): Promise<string> {
    const form = new FormData()
    form.append('file', file)
    return logged(
      api.post<string>('/api/descriptions/images', form, authMultipartConfig()),
      'Error uploading description image:',
    )
  },
})
