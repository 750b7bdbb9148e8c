import { api, authMultipartConfig, failureText } from '../../core/service/http.ts'

export const useDescriptionImageApi = () => ({
  /** For pictures inside texts that players write. Answers the stored picture's address. */
  async uploadDescriptionImage(file: File): Promise<string> {
    const form = new FormData()
    form.append('file', file)
    try {
      return await api.post<string>('/api/descriptions/images', form, authMultipartConfig())
    } catch (error) {
      console.error('Error uploading description image:', failureText(error))
      throw error
    }
  },
})
