import { failureText } from '../service/http.ts'
import type { PhoneBrowser, PhoneRuntime } from './runtime.ts'

const BAR = { barColor: '#0a0a0a', controlTintColor: '#ffffff' }
const SIGN_IN_WINDOW = 'location=no,clearcache=yes,clearsessioncache=yes'

export interface PhoneSignIn {
  close(): void
}

interface Listeners {
  /** The browser came back to the app with this link. */
  onAnswer(link: string): void
  /** The user closed the browser before an answer came. */
  onClosed(): void
}

async function showBrowserView(phone: PhoneRuntime, url: string, onClosed: () => void): Promise<boolean> {
  const view = phone.browserView
  try {
    if (!view || !(await view.isAvailable())) return false
    await view.show({ url, hidden: false, animated: true, transition: 'slide', ...BAR }, (event) => {
      if (event === 'closed') onClosed()
    })
    return true
  } catch (error) {
    console.error('SafariViewController error:', failureText(error))
    return false
  }
}

/** Shows the provider's page in the phone's browser view, or in the app's own browser where there is none. */
export function openPhoneSignIn(
  phone: PhoneRuntime,
  url: string,
  answerUrl: string,
  listeners: Listeners,
): PhoneSignIn {
  let browser: PhoneBrowser | undefined
  let isDone = false
  const close = () => {
    isDone = true
    void phone.browserView?.hide().catch(() => {})
    browser?.close()
    browser = undefined
  }
  const onClosed = (message: string) => {
    if (isDone) return
    console.log(message)
    listeners.onClosed()
  }

  const takeAnswer = ({ url: link }: { url: string }) => {
    if (!isDone && link.startsWith(answerUrl)) listeners.onAnswer(link)
  }

  const openBrowser = () => {
    browser = phone.openBrowser(url, '_blank', SIGN_IN_WINDOW)
    browser.on('loadstart', takeAnswer)
    browser.on('loaderror', takeAnswer)
    browser.on('exit', () => onClosed('InAppBrowser closed'))
  }

  void showBrowserView(phone, url, () => onClosed('SafariViewController closed by user')).then(
    (isShown) => isShown || isDone || openBrowser(),
  )

  return { close }
}

/** Any other page of the provider, such as the one that ends its session. */
export async function openPhoneBrowser(phone: PhoneRuntime, url: string) {
  const isShown = await showBrowserView(phone, url, () => {})
  if (!isShown) phone.openBrowser(url, '_blank', 'location=yes')
}
