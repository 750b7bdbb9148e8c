import { useI18n } from 'vue-i18n'
import { messageOf } from '../../../shared/message-of.ts'
import { productEvents } from '../../core/analytics/product-events.ts'
import { getPhone } from '../../core/build.ts'
import type { PhoneShare } from '../../core/phone/runtime.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

export interface ShareRequest {
  readonly url: string
  readonly title?: string
  readonly text?: string
}

interface CopyTexts {
  readonly copied?: string
  readonly failed?: string
}

/** Whether a share sheet failed only because the player closed it. */
export function isShareCancel(failure: unknown): boolean {
  // Phones reject with records of their own.
  const { name, message } = Object(failure) as { name?: unknown; message?: unknown }
  return name === 'AbortError' || /abort|cancel/i.test(String(typeof failure === 'string' ? failure : message))
}

const systemSheet = () => ('share' in navigator ? (request: ShareData) => navigator.share(request) : undefined)

export const canShareNatively = () => (getPhone()?.share ?? systemSheet()) !== undefined

/** Answers whether the player went through with it; a failure is one only when they didn't cancel. */
async function shareOnPhone(share: PhoneShare, { url, title, text }: ShareRequest) {
  try {
    const message = text ?? title
    const { completed } = await share({ url, ...(message && { message }), ...(title && { subject: title }) })
    return completed ? 'shared' : 'cancelled'
  } catch (error) {
    if (isShareCancel(error)) return 'cancelled'
    console.error('Share error:', messageOf(error))
    return 'failed'
  }
}

async function copyToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch (error) {
    console.error('Clipboard write error:', messageOf(error))
    return false
  }
}

/** Hands links on: through the share sheet of the phone or the system where there is one, else by the clipboard. */
export function useShare() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const showFailure = (text = t('toast.copyLink.error')) => toast.showError(text)

  /** Pages may say in their own words how it went. */
  async function copyLink(link: string, { copied = t('toast.copyLink.success'), failed }: CopyTexts = {}) {
    if (!(await copyToClipboard(link))) return showFailure(failed)
    productEvents.linkShared(link, 'copy')
    toast.showSuccess(copied)
  }

  async function copyText(text: string, kind: 'code' | 'username'): Promise<boolean> {
    const isCopied = await copyToClipboard(text)
    if (isCopied) toast.showSuccess(t(`toast.copyLink.${kind}Copied`))
    else showFailure()
    return isCopied
  }

  async function share(request: ShareRequest) {
    const phoneShare = getPhone()?.share
    if (phoneShare) {
      const outcome = await shareOnPhone(phoneShare, request)
      if (outcome === 'shared') productEvents.linkShared(request.url, 'share_sheet')
      if (outcome === 'failed') showFailure()
      return
    }
    const openSheet = systemSheet()
    if (!openSheet) return copyLink(request.url)
    try {
      await openSheet(request)
      productEvents.linkShared(request.url, 'share_sheet')
    } catch (error) {
      if (isShareCancel(error)) return
      console.error('Web Share error:', messageOf(error))
      await copyLink(request.url)
    }
  }

  return { share, copyLink, copyText, copyToClipboard }
}
