import { randomUUID } from 'node:crypto'
import { accountsOf, settingsOf } from '../integrations/integrations.ts'
import { platforms } from '../integrations/platforms.ts'
import type { Player } from '../people/records.ts'
import type { Link, LinkHeader, ProfilePage } from './records.ts'

export const MAX_HEADERS = 10

/** Players can rename links to their channels. All others keep the account's name. */
export const isChannel = ({ account }: Pick<Link, 'account'>) => account === 'twitch' || account === 'youtube'

/** The default values of a new link. */
export const plainLink = {
  type: 'LINK',
  linkAddress: '',
  code: null,
  iconMode: 'BRAND',
  iconKey: null,
  color: null,
  showOnProfile: true,
  showOnShared: true,
  featured: false,
  headerId: null,
} as const satisfies Partial<Link>

/**
 * Adds a link for each linked account that needs one, below the header for accounts, and removes those of unlinked
 * accounts.
 */
export function withAccountLines(page: ProfilePage, player: Pick<Player, 'integrations'>): ProfilePage {
  const wanted = accountsOf(player).filter(
    ({ account, platform }) => settingsOf(account, platform)['showChannelLink'] !== false,
  )
  const links = page.links.filter(({ account }) => !account || wanted.some(({ platform }) => platform === account))
  const missing = wanted.filter(({ platform }) => !links.some(({ account }) => account === platform))
  if (missing.length === 0) return { ...page, links }

  const known = page.headers.find(({ holdsAccounts }) => holdsAccounts)
  const added: LinkHeader | undefined =
    known || page.headers.length >= MAX_HEADERS
      ? undefined
      : { linkHeaderId: randomUUID(), name: 'Accounts', holdsAccounts: true }
  const headerId = (known ?? added)?.linkHeaderId ?? null
  return {
    ...page,
    headers: added ? [...page.headers, added] : page.headers,
    links: [
      ...links,
      ...missing.map(({ platform, account }) => ({
        ...plainLink,
        linkId: randomUUID(),
        linkName: isChannel({ account: platform })
          ? (account.displayName ?? account.username)
          : platforms[platform].name,
        linkAddress: platforms[platform].address(account),
        headerId,
        account: platform,
      })),
    ],
  }
}
