import type { Store } from '../data/store.ts'
import { findGame, games } from '../games/catalogue.ts'
import { gameView } from '../games/views.ts'
import { notFound } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { Account } from '../sign-in/accounts.ts'
import type { Follows } from './follows.ts'
import { newPlayerSettings, type NowPlaying, type Player, type PlayerSettings, type Viewer } from './records.ts'
import { samplePlayers } from './samples.ts'

export type People = ReturnType<typeof createPeople>

interface PeopleOptions {
  store: Store
  files: Files
  follows: Follows
  now: () => number
}

type PlayerChange = Partial<Omit<Player, 'userId' | 'settings'>> & { settings?: Partial<PlayerSettings> }

/** The desktop reports every minute; one that fell silent has stopped. */
const NOW_PLAYING_MS = 3 * 60_000

/**
 * The players. Whole records are for the player that they are about and for signing in; others get a `card`, which
 * everybody may see, or the profile as its owner lets this viewer see it.
 */
export function createPeople({ store, files, follows, now }: PeopleOptions) {
  const players = store.table<Player>('players', ({ userId }) => userId, samplePlayers)
  const nowPlaying = store.table<NowPlaying>('now-playing', ({ userId }) => userId)

  /** What every list shows of a player: name, picture, badges. */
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

  /** Whether the viewer may know that this player is there: who is blocked, either way, does not. */
  const maySee = (viewer: Viewer, userId: string) =>
    players.get(userId) !== undefined && (!viewer || !follows.isBlocked(viewer.userId, userId))

  /** A private player's things are for those whom they let follow; who is blocked, either way, sees nothing. */
  function mayRead(viewer: Viewer, ownerId: string) {
    const owner = players.get(ownerId)
    if (!owner || !maySee(viewer, ownerId)) return false
    if (viewer?.userId === ownerId) return true
    return !owner.settings.privateAccount || follows.isFollowing(viewer, ownerId)
  }

  function counts({ userId, crowd }: Player) {
    const { followers, following } = follows.counts(userId)
    return { followerCount: followers + crowd.followers, followingCount: following + crowd.following }
  }

  /** What even strangers see of a private player. */
  function outline(player: Player) {
    const { privateAccount, hideFollowerCount, showBadgesOnShared, connectionPrivacy } = player.settings
    return {
      ...cardOf(player),
      createdAt: player.createdAt,
      privateAccount,
      hideFollowerCount,
      showBadgesOnShared,
      connectionPrivacy,
      ...(hideFollowerCount ? { followerCount: null, followingCount: null } : counts(player)),
      bio: '',
      links: [],
    }
  }

  function profile(player: Player) {
    const favorite = findGame(player.favoriteGame)
    const playing = nowPlaying.get(player.userId)
    const isPlaying = playing && now() - Date.parse(playing.seenAt) < NOW_PLAYING_MS
    const game = games.find(({ externalGameId }) => externalGameId === playing?.externalGameId)
    const integrations = Object.entries(player.integrations).map(([platform, link]) => [`${platform}Profile`, link])
    return {
      ...outline(player),
      bio: player.bio,
      pronouns: player.pronouns ?? null,
      bannerImageLink: player.banner ? files.address(player.banner) : null,
      favoriteGame: favorite ? { externalGame: gameView(files, favorite) } : null,
      nowPlaying: isPlaying ? { ...playing, externalGame: game ? gameView(files, game) : null } : null,
      ...Object.fromEntries(integrations),
    }
  }

  function profileFor(viewer: Viewer, player: Player | undefined) {
    if (player && viewer && follows.hasBlocked(viewer, player.userId)) {
      // The way back: whoever blocked a player finds them, to unblock them.
      return { ...cardOf(player), profileRestricted: true, blockedByViewer: true, bio: '', links: [] }
    }
    if (!player || !maySee(viewer, player.userId)) throw notFound('player')
    if (mayRead(viewer, player.userId)) return profile(player)
    return { ...outline(player), profileRestricted: true, connectionCount: 0 }
  }

  return {
    maySee,
    mayRead,
    card,
    cards: () => players.all().map(cardOf),
    cardsFor: (viewer: Viewer) => players.filter(({ userId }) => maySee(viewer, userId)).map(cardOf),
    followerCount: (userId: string) => {
      const player = players.get(userId)
      return player && !player.settings.hideFollowerCount ? counts(player).followerCount : null
    },
    mentionedIn(text = '') {
      const names = new Set(Array.from(text.matchAll(/@([\p{L}\p{Nd}_-]+)/gu), (match) => match[1]?.toLowerCase()))
      return players.filter(({ displayName }) => names.has(displayName.toLowerCase())).map(cardOf)
    },
    profileFor: (viewer: Viewer, userId: string) => profileFor(viewer, players.get(userId)),
    profileNamedFor: (viewer: Viewer, name: string) => profileFor(viewer, named(name)),
    bioFor: (viewer: Viewer, userId: string) => (mayRead(viewer, userId) ? (players.get(userId)?.bio ?? '') : ''),
    settingsOf: (userId: string) => players.get(userId)?.settings,
    isNameTaken(name: string, by?: Player) {
      const holder = named(name)
      return holder !== undefined && holder.userId !== by?.userId
    },

    /** The player's own record, with everything that only they may see. */
    me: (player: Player) => ({
      ...profile(player),
      ...player.settings,
      ...counts(player),
      email: player.email,
      birthDate: player.birthDate,
      locale: player.locale,
      streamerPromptState: 'UNSEEN',
      ...player.streamerPrompt,
    }),
    change({ userId }: Player, { settings, ...fields }: PlayerChange) {
      const player = players.get(userId)
      if (!player) throw notFound('player')
      return players.put({ ...player, ...fields, settings: { ...player.settings, ...settings } })
    },
    startPlaying({ userId }: Player, game: Pick<NowPlaying, 'externalGameId' | 'startedAt'>) {
      nowPlaying.put({ userId, ...game, seenAt: new Date(now()).toISOString() })
    },
    stopPlaying(player: Player) {
      nowPlaying.remove(({ userId }) => userId === player.userId)
    },
    remove(player: Player) {
      players.remove(({ userId }) => userId === player.userId)
    },

    /** Everybody's whole record: for signing in, never for an answer. */
    forSignIn: () => players.all(),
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
        crowd: { followers: 0, following: 0 },
        settings: newPlayerSettings,
        integrations: {},
        ...fields,
      }),
  }
}
