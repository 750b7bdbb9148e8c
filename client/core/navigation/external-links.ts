import { getBridge, getPhone } from '../build.ts'
import { openPhoneBrowser } from '../phone/browser.ts'
import { failureText } from '../service/http.ts'

/** Makes a whole address of what a player typed, such as "twitch.tv/tamsin". */
export function normalizeLink(text: string): string {
  const link = text.trim()
  if (/^https?:\/\//i.test(link)) return link
  return link.startsWith('//') ? `https:${link}` : `https://${link}`
}

const OTHER_SCHEME = /^(?!https?:)[a-z][a-z\d+.-]*:(?!\d)/i

/** The whole address of a web page. Nothing for what leads to none, such as "steam://run/7" or "javascript:…". */
export const webAddress = (text: string | null | undefined): string | undefined =>
  text?.trim() && !OTHER_SCHEME.test(text.trim()) ? URL.parse(normalizeLink(text))?.href : undefined

const openWindow = (link: string) => void window.open(link, '_blank', 'noopener')

export function useExternalLinks() {
  return {
    openExternalLink(link: string) {
      const phone = getPhone()
      if (phone) void openPhoneBrowser(phone, normalizeLink(link))
      else openWindow(normalizeLink(link))
    },
    /** Leaves the app for the system's browser. */
    openSystemBrowser(link: string) {
      const address = normalizeLink(link)
      const [phone, bridge] = [getPhone(), getBridge()]
      if (phone) phone.openBrowser(address, '_system', '')
      // A page may open a window only right after a click; the host always can.
      else if (bridge) bridge.openExternalAuth(address).catch((error: unknown) => console.warn(failureText(error)))
      else openWindow(address)
    },
  }
}
