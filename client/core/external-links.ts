import { getPhone } from './build.ts'
import { openPhoneBrowser } from './session/phone-browser.ts'

/** Makes a whole address of what a player typed, such as "twitch.tv/tamsin". */
export function normalizeLink(text: string): string {
  const link = text.trim()
  if (/^https?:\/\//i.test(link)) return link
  return link.startsWith('//') ? `https:${link}` : `https://${link}`
}

const openWindow = (link: string) => void window.open(link, '_blank', 'noopener')

export function useExternalLinks() {
  return {
    openExternalLink(link: string) {
      const phone = getPhone()
      if (phone) void openPhoneBrowser(phone, normalizeLink(link))
      else openWindow(normalizeLink(link))
    },
    /** Leaves the phone app for the system's browser; the desktop's windows always do. */
    openSystemBrowser(link: string) {
      const phone = getPhone()
      if (phone) phone.openBrowser(normalizeLink(link), '_system', '')
      else openWindow(normalizeLink(link))
    },
  }
}
