import type { PlayerSettings } from '../../../shared/service/account.ts'
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import { accountsOf } from '../integrations/integrations.ts'
import type { Files } from '../media/files.ts'
import type { Account } from '../sign-in/accounts.ts'
import { ageOn, MINIMUM_AGE_YEARS } from './age.ts'
import type { Follows } from './follows.ts'
import { looksLike, looksOf, looksReserved } from './look-alikes.ts'
import { newPlayerSettings, type Player, type Viewer } from './records.ts'
import { sampleNewcomers } from './sample-newcomers.ts'
import { samplePlayers } from './samples.ts'

const NEWCOMER_MS = 86_400_000
/** Nobody has a longer name, however it is written. To tell what a long one looks like takes time. */
const MOST_NAME_LETTERS = 64

export type People = ReturnType<typeof createPeople>

interface PeopleOptions {
  store: Store
  files: Files
  follows: Follows
  now: () => number
}

type PlayerChange = Partial<Omit<Player, 'userId' | 'settings'>> & { settings?: Partial<PlayerSettings> }

/** The linked accounts that the player shows to others. */
function linkFlags(player: Player) {
  const shown = new Set(accountsOf(player).flatMap(({ platform, isShown }) => (isShown ? platform : [])))
  return {
    hasDiscord: shown.has('discord'),
    hasTwitch: shown.has('twitch'),
    hasYoutube: shown.has('youtube'),
    hasSteam: shown.has('steam'),
    hasXbox: shown.has('xbox'),
    hasMinecraft: shown.has('minecraft'),
    hasEpicGames: shown.has('epicgames'),
    hasRoblox: shown.has('roblox'),
    hasItchio: shown.has('itchio'),
  }
}

/**
 * The players. Their whole records are only for the player, for signing in and for profiles, which show each viewer
 * their part. Everything else uses a `card`, which everybody may see.
 */
export function createPeople({ store, files, follows, now }: PeopleOptions) {
  const players = store.table<Player>(
    'players',
    ({ userId }) => userId,
    (time) => [...samplePlayers(), ...sampleNewcomers(time)],
  )

  /** What lists show of a player: name, picture and badges. */
  const cardOf = (player: Player) => ({
    userId: player.userId,
    displayName: player.displayName,
    profilePictureLink: player.picture ? files.address(player.picture) : null,
    verified: player.verified,
    staff: player.staff,
    developer: player.developer,
    userTag: player.userTag,
  })

  function card(userId: string | undefined) {
    const player = players.get(userId ?? '')
    return player ? cardOf(player) : null
  }

  const named = (name: string) => players.find(({ displayName }) => displayName.toLowerCase() === name.toLowerCase())

  /** Whether the viewer may know that this player exists. If either has blocked the other, they may not. */
  const maySee = (viewer: Viewer, userId: string) =>
    players.get(userId) !== undefined && (!viewer || !follows.isBlocked(viewer.userId, userId))

  /**
   * Whether the viewer may see what this player has made: not if either has blocked the other, nor if the player is
   * private and the viewer isn't an accepted follower.
   */
  function mayRead(viewer: Viewer, ownerId: string) {
    const owner = players.get(ownerId)
    if (!owner || !maySee(viewer, ownerId)) return false
    if (viewer?.userId === ownerId) return true
    return !owner.settings.privateAccount || follows.isFollowing(viewer, ownerId)
  }

  function counts({ userId }: Player) {
    const { followers, following } = follows.counts(userId)
    return { followerCount: followers, followingCount: following }
  }

  const shownFollowerCount = (player: Player) =>
    player.settings.hideFollowerCount ? null : counts(player).followerCount

  /**
   * Finds a player whom the viewer may know about. Players whom the viewer has blocked are found, too, so that they can
   * be unblocked or reported.
   */
  function findFor(viewer: Viewer, player: Player | undefined) {
    const isKnown = player && (maySee(viewer, player.userId) || (viewer && follows.hasBlocked(viewer, player.userId)))
    if (!isKnown) throw notFound('player')
    return player
  }

  return {
    maySee,
    mayRead,
    card,
    /** The card of the owner of some content. The owner always exists, because content is deleted with its owner. */
    ownerCard(userId: string) {
      const player = players.get(userId)
      if (!player) throw notFound('player')
      return cardOf(player)
    },
    cards: () => players.all().map(cardOf),
    cardsFor: (viewer: Viewer) => players.filter(({ userId }) => maySee(viewer, userId)).map(cardOf),
    cardOf,
    counts,
    followerCount: (userId: string) => {
      const player = players.get(userId)
      return player ? shownFollowerCount(player) : null
    },
    /** The players whom the viewer may see, newest first, with what their cards in lists of players show. */
    listFor: (viewer: Viewer) =>
      players
        .filter(({ userId }) => maySee(viewer, userId))
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
        .map((player) => ({
          user: { ...cardOf(player), ...linkFlags(player) },
          followerCount: shownFollowerCount(player),
          bannerImageLink: player.banner && mayRead(viewer, player.userId) ? files.address(player.banner) : null,
        })),
    /** For staff: finds players even if somebody has blocked them. */
    find(userId: string) {
      const player = players.get(userId)
      if (!player) throw notFound('player')
      return player
    },
    findFor: (viewer: Viewer, userId: string) => findFor(viewer, players.get(userId)),
    findNamedFor: (viewer: Viewer, name: string) => findFor(viewer, named(name)),
    bioFor: (viewer: Viewer, userId: string) => (mayRead(viewer, userId) ? (players.get(userId)?.bio ?? '') : ''),
    /** Whether the account is less than a day old. Anybody can make many of them. */
    isNewcomer(userId: string) {
      const player = players.get(userId)
      return player !== undefined && Date.parse(player.createdAt) > now() - NEWCOMER_MS
    },
    settingsOf: (userId: string) => players.get(userId)?.settings,
    /** The players with the developers' badge. They are notified of every report. */
    developers: () => players.filter(({ developer }) => developer),
    /** Players who, by their birth date, are too young for an account. */
    children: () =>
      players.filter(({ birthDate }) => birthDate !== undefined && ageOn(now(), birthDate) < MINIMUM_AGE_YEARS),
    emailOf: (userId: string) => players.get(userId)?.email,
    idNamed: (name: string) => named(name)?.userId,
    /** Names that look the same count as taken, too. */
    isNameTaken(name: string, by?: Player) {
      if (name.length > MOST_NAME_LETTERS) return false
      const looks = looksOf(name)
      const isHeldBy = (player: Player) => player.userId !== by?.userId && looksLike(player, looks)
      return looksReserved(name) || players.find(isHeldBy) !== undefined
    },

    change({ userId }: Pick<Player, 'userId'>, { settings, ...fields }: PlayerChange) {
      const player = players.get(userId)
      if (!player) throw notFound('player')
      return players.put({ ...player, ...fields, settings: { ...player.settings, ...settings } })
    },
    remove(player: Player) {
      players.remove(({ userId }) => userId === player.userId)
    },

    /** All players' whole records. Only for signing in, never for an answer. */
    forSignIn: () => players.all(),
    /** All players, for statistics. */
    forFigures: () => players.all(),
    ofAccount: (accountId: string) => players.find((each) => each.accountId === accountId),
    create: (account: Account, fields: Pick<Player, 'displayName' | 'locale'> & Partial<Player>) =>
      players.put({
        userId: crypto.randomUUID(),
        accountId: account.accountId,
        email: account.email,
        bio: '',
        createdAt: new Date(now()).toISOString(),
        staff: false,
        developer: false,
        verified: false,
        userTag: null,
        settings: newPlayerSettings,
        integrations: {},
        ...fields,
      }),
  }
}
