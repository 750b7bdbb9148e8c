import { randomUUID } from 'node:crypto'
import { accountsOf, settingsOf } from '../integrations/integrations.ts'
import { platforms } from '../integrations/platforms.ts'
import type { Player } from '../people/records.ts'
import type { Link, LinkHeader, ProfilePage } from './records.ts'

export const MAX_HEADERS = 10

/** Players name their channels as they like; all other lines stay as the account is. */
export const isChannel = ({ account }: Pick<Link, 'account'>) => account === 'twitch' || account === 'youtube'

/** What a new link has unless its player says otherwise. */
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

/** A line for each linked account that wants one, new ones under the accounts' own header, and none for those that are gone. */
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
