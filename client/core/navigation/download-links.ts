import { readAcquisitionCookie } from '../analytics/acquisition.ts'
import { captureEvent } from '../analytics/analytics.ts'
import { getPhone } from '../build.ts'
import { useConfig } from '../config.ts'
import { useExternalLinks } from './external-links.ts'

type DownloadTarget = 'windows' | 'ios' | 'android'

/** The phone's system, also where this runs in its browser. */
function phonePlatform(): 'ios' | 'android' | undefined {
  const platform = getPhone()?.platform ?? navigator.userAgent
  if (/iPhone|iPad|iPod|iOS/i.test(platform)) return 'ios'
  return /Android/i.test(platform) ? 'android' : undefined
}

export function downloadLinkOf(platform: 'ios' | 'android' | undefined): string {
  const { appStore, playStore, desktopDownload } = useConfig().links
  return platform === 'ios' ? appStore : platform === 'android' ? playStore : desktopDownload
}

/** Nothing on a phone, which cannot run it. */
export const desktopDownloadLink = () => (phonePlatform() ? undefined : downloadLinkOf(undefined))

export function reportDownload(placement: string, target: DownloadTarget = 'windows') {
  const { ref: _code, ...acquisition } = readAcquisitionCookie()
  const initial = Object.fromEntries(Object.entries(acquisition).map(([name, value]) => [`initial_${name}`, value]))
  captureEvent('download_initiated', { placement, target, ...initial }, { beacon: true })
}

/** What a download button does; `placement` says where it stands. */
export function useDownload(placement: string) {
  const { openExternalLink } = useExternalLinks()
  const platform = phonePlatform()
  const link = downloadLinkOf(platform)

  function openStoreLink(address: string, target: DownloadTarget) {
    reportDownload(placement, target)
    // Phones open their store over the page. A new window would stay open and empty.
    if (platform) location.href = address
    else openExternalLink(address)
  }

  return { openStoreLink, download: () => openStoreLink(link, platform ?? 'windows') }
}
