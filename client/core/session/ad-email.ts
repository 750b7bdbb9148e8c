import { getBridge } from '../build.ts'
import { failureText } from '../service/http.ts'

/** Tells the desktop's advertising part whose e-mail address applies, or that none does. */
export async function syncAdEmail(email = '') {
  const ads = getBridge()?.ads
  if (!ads) return
  try {
    await (email.trim() ? ads.setUserEmail(email.trim()) : ads.clearUserEmail())
  } catch (error) {
    console.warn('Failed to sync ad email targeting:', failureText(error))
  }
}
