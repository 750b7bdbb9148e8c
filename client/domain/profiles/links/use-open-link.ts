import { normalizeLink, useExternalLinks } from '../../../core/navigation/external-links.ts'
import { isWebLink } from '../../../core/validators/links.ts'
import { useShare } from '../../share/use-share.ts'
import { isCopyOnlyLink, type ProfileLink } from './profile-links.ts'

/** Only what a browser opens by itself is opened; names, and addresses that start other programs, are copied. */
export const opensInBrowser = (link: Pick<ProfileLink, 'integration' | 'linkAddress'>) =>
  !isCopyOnlyLink(link) && isWebLink(normalizeLink(link.linkAddress))

/** What pressing a link of a profile does. */
export function useOpenLink() {
  const { openExternalLink } = useExternalLinks()
  const { copyText } = useShare()

  return {
    async openLink(link: ProfileLink) {
      if (opensInBrowser(link)) openExternalLink(link.linkAddress)
      else await copyText(link.linkAddress, 'username')
    },
    /** Copies the code, and then leads to its shop. */
    async openCode(link: ProfileLink) {
      await copyText(link.code ?? '', 'code')
      if (link.linkAddress.trim() && opensInBrowser(link)) openExternalLink(link.linkAddress)
    },
  }
}
