/*
 * Stores how players have arranged their profiles, and builds the answer that a given viewer gets
 * for a player. `viewFor` chooses between four views: the owner's, the whole profile, the shared
 * or restricted one, and the bare card where there is a block. These are put together by spreading
 * objects over one another, so the order of the spreads decides which value wins. Values set to
 * undefined are left out of the JSON that is sent. Pages, saved themes and visits are in tables of
 * the store, and changes replace a whole record.
 */
import { randomUUID } from 'node:crypto'
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import type { LinkIntegration, Profile, ProfileLink, WidgetLayout } from '../../../shared/service/profiles.ts'
import type { Store } from '../data/store.ts'
import { findGame, findGameById } from '../games/catalogue.ts'
import { gameView } from '../games/views.ts'
import type { Sent } from '../http/router.ts'
import type { Integrations } from '../integrations/integrations.ts'
import type { Files } from '../media/files.ts'
import type { Follows } from '../people/follows.ts'
import { mentionsIn } from '../people/named.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { LiveStreams } from '../streams/live-streams.ts'
import { withAccountLines } from './account-lines.ts'
import { createNowPlaying } from './now-playing.ts'
import type { Link, ProfilePage, SavedTheme, Visit } from './records.ts'
import { sampleProfiles, sampleVisits } from './samples.ts'
import { changeTheme, themeView, type ThemeFields } from './theme.ts'

export type Profiles = ReturnType<typeof createProfiles>

interface ProfilesOptions {
  store: Store
  files: Files
  people: People
  follows: Follows
  liveStreams: LiveStreams
  integrations: Integrations
  now: () => number
}

/**
 * Leaves out the request key, which is for the service alone, and takes the position from the
 * order in the list. Positions therefore count from 0 without gaps, and moving a header means
 * moving it in the list.
 */
const headerViews = ({ headers }: ProfilePage) =>
  headers.map(({ requestKey: _key, ...header }, position) => ({ ...header, position }))

/**
 * Names each field instead of spreading the layout, so that a field added to the stored records
 * isn't sent by accident.
 */
export const widgetView = ({ widgetKey, displayOrder, hidden, size }: WidgetLayout) => ({
  widgetKey,
  displayOrder,
  hidden,
  size,
})

/**
 * Sent to players who have no stored answer to the streamer prompt yet.
 */
const NEVER_ASKED = {
  streamerPromptState: 'UNSEEN',
  streamerPromptSnoozeCount: 0,
  streamerPromptSnoozedUntil: null,
} as const

/** The values of the fields that the viewer may not see. */
const WITHHELD = {
  profileRestricted: true,
  blockedByViewer: undefined,
  favoriteGame: undefined,
  nowPlaying: undefined,
  showLiveStream: undefined,
  profileWidgetLayouts: undefined,
  discordProfile: undefined,
  twitchProfile: undefined,
  youtubeProfile: undefined,
  steamProfile: undefined,
  xboxProfile: undefined,
  minecraftProfile: undefined,
  epicGamesProfile: undefined,
  robloxProfile: undefined,
  itchioProfile: undefined,
}

/** The values of the basic fields for players with whom there is a block. */
const NO_OUTLINE = {
  createdAt: undefined,
  privateAccount: undefined,
  hideFollowerCount: undefined,
  showBadgesOnShared: undefined,
  connectionPrivacy: undefined,
  connectionCount: undefined,
  followerCount: undefined,
  followingCount: undefined,
}

/** The values of the shared profile's fields, if it isn't public. */
const NOTHING_SHARED = {
  sharedProfilePublic: undefined,
  sharedProfileVisible: undefined,
  bio: '',
  bioMentions: undefined,
  bannerImageLink: undefined,
  showPronounsOnShared: undefined,
  pronouns: undefined,
  links: [],
  linkHeaders: undefined,
  profileTheme: undefined,
  sharedBlockLayouts: undefined,
  integrationData: undefined,
}

/** The platforms that the shared profile doesn't show. */
const NOT_SHARED = {
  steam: undefined,
  xbox: undefined,
  minecraft: undefined,
  epicGames: undefined,
  roblox: undefined,
  itchio: undefined,
}

/**
 * Uppercase is enough for the other platforms, as "xbox" becomes "XBOX", but "epicgames" needs an
 * underscore that can't be derived.
 */
const integrationOf = (account: IntegrationPlatform): LinkIntegration =>
  account === 'epicgames' ? 'EPIC_GAMES' : (account.toUpperCase() as Uppercase<typeof account>)

/** The profiles: how players have arranged them, and which parts each viewer gets. */
export function createProfiles(options: ProfilesOptions) {
  const { store, files, people, follows, liveStreams, integrations, now } = options
  const pages = store.table<ProfilePage>('profiles', ({ userId }) => userId, sampleProfiles)
  const savedThemes = store.table<SavedTheme>('saved-themes', ({ savedProfileThemeId: id }) => id)
  // There is one record for each pair of visitor and visited player. The visitor comes first in
  // the key, so visits in the other direction are counted separately.
  const visits = store.table<Visit>(
    'profile-visits',
    ({ visitorId, visitedId }) => `${visitorId} ${visitedId}`,
    sampleVisits,
  )
  const nowPlaying = createNowPlaying({ store, files, liveStreams, now })

  // Players without a stored page get an empty one. It isn't saved by reading it, only once
  // `change` or `matchAccounts` puts it into the table.
  const pageOf = (userId: string): ProfilePage =>
    pages.get(userId) ?? { userId, links: [], headers: [], widgets: [], sharedBlocks: [] }

  // Takes out the fields that are meant for the service. The stored name of the image becomes an
  // address, and the account becomes the source and integration: a link with "epicgames" is sent
  // as INTEGRATION and EPIC_GAMES, one without an account as MANUAL and null.
  const linkView = ({ image, account, requestKey: _key, ...link }: Link): Sent<ProfileLink> => ({
    ...link,
    imageUrl: image ? files.address(image) : null,
    source: account ? 'INTEGRATION' : 'MANUAL',
    integration: account ? integrationOf(account) : null,
  })

  /** The basic fields that even strangers see of a private player. */
  function outline(player: Player) {
    // Hidden counts are sent as null instead of being left out. The connection count is 0 here,
    // and `whole` replaces it with the real one, so it has to come after this spread.
    const { privateAccount, hideFollowerCount, showBadgesOnShared, connectionPrivacy } = player.settings
    return {
      ...people.cardOf(player),
      createdAt: player.createdAt,
      privateAccount,
      hideFollowerCount,
      showBadgesOnShared,
      connectionPrivacy,
      connectionCount: 0,
      ...(hideFollowerCount ? { followerCount: null, followingCount: null } : people.counts(player)),
    }
  }

  /** The parts of the shared profile. Private players can make it public. */
  function sharedPart(player: Player) {
    const page = pageOf(player.userId)
    // Asked for as a visitor, because this part is never built for the owner. Of the result, just
    // three platforms are used.
    const { twitch, youtube, discord } = integrations.viewsOf(player, { isOwner: false }).integrationData
    const { showPronounsOnShared } = player.settings
    return {
      sharedProfilePublic: true,
      sharedProfileVisible: true,
      bio: player.bio,
      bioMentions: mentionsIn(people, player.bio, player.named),
      bannerImageLink: player.banner ? files.address(player.banner) : null,
      showPronounsOnShared,
      pronouns: showPronounsOnShared ? (player.pronouns ?? null) : undefined,
      links: page.links.filter(({ showOnShared }) => showOnShared).map(linkView),
      linkHeaders: headerViews(page),
      profileTheme: page.theme ? themeView(page.theme) : null,
      sharedBlockLayouts: page.sharedBlocks,
      integrationData: { ...NOT_SHARED, twitch, youtube, discord },
    }
  }

  function whole(player: Player, viewer: Viewer): Sent<Profile> {
    // False for viewers who aren't signed in, as they have no id to compare.
    const isOwner = viewer?.userId === player.userId
    const page = pageOf(player.userId)
    // Looks for the game by id first and by name second, so that both kinds of records work.
    const favorite = findGameById(player.favoriteGame) ?? findGame(player.favoriteGame) // older records name it
    const accounts = integrations.viewsOf(player, { isOwner })
    // For Steam, the layout decides whether its box is hidden. Its owner still needs the content, to show it again.
    const isSteamHidden = !isOwner && page.widgets.some(({ widgetKey, hidden }) => widgetKey === 'STEAM' && hidden)
    // Visitors get a link if either flag is set, so one that is shown on the shared profile alone
    // is included too. The owner gets all links, with their flags, to be able to change them.
    const links = isOwner ? page.links : page.links.filter((link) => link.showOnProfile || link.showOnShared)
    return {
      ...outline(player),
      profileRestricted: undefined,
      blockedByViewer: undefined,
      sharedProfilePublic: undefined,
      sharedProfileVisible: undefined,
      showLiveStream: undefined,
      connectionCount: follows.friendCountFor(viewer, player.userId),
      bio: player.bio,
      bioMentions: mentionsIn(people, player.bio, player.named),
      pronouns: player.pronouns ?? null,
      showPronounsOnShared: player.settings.showPronounsOnShared,
      bannerImageLink: player.banner ? files.address(player.banner) : null,
      favoriteGame: favorite ? { favoriteGameId: player.userId, externalGame: gameView(files, favorite) } : null,
      nowPlaying: nowPlaying.of(player.userId) ?? null,
      links: links.map(linkView),
      linkHeaders: headerViews(page),
      profileTheme: page.theme ? themeView(page.theme) : null,
      profileWidgetLayouts: page.widgets.map(widgetView),
      sharedBlockLayouts: page.sharedBlocks,
      ...accounts,
      ...(isSteamHidden && { steamProfile: null, integrationData: { ...accounts.integrationData, steam: undefined } }),
    }
  }

  /** The player's own record, with everything that only they may see. */
  const me = (player: Player) => ({
    ...whole(player, player),
    ...player.settings,
    ...people.counts(player),
    email: player.email,
    birthDate: player.birthDate,
    locale: player.locale,
    ...(player.streamerPrompt ?? NEVER_ASKED),
  })

  // The order of the checks matters. The owner comes first, blocks come before privacy, and the
  // last line is reached only by viewers who may see the player but not read the whole profile.
  function viewFor(viewer: Viewer, player: Player): Sent<Profile> {
    const { userId } = player
    if (viewer?.userId === userId) return me(player)
    // The card is kept and everything else emptied. `blockedByViewer` has to come last, as
    // WITHHELD sets it to undefined.
    if (!people.maySee(viewer, userId)) {
      // A player can still find those whom they have blocked, so that they can unblock them.
      return { ...people.cardOf(player), ...NO_OUTLINE, ...NOTHING_SHARED, ...WITHHELD, blockedByViewer: true }
    }
    // Public players and those who let this viewer in get the whole profile, without
    // `profileRestricted`.
    if (people.mayRead(viewer, userId)) return whole(player, viewer)
    // Private players can still share a part. WITHHELD is spread last in both cases, so it marks
    // the profile as restricted and removes fields such as the game and the widgets.
    const { sharedProfilePublic } = player.settings
    return { ...outline(player), ...(sharedProfilePublic ? sharedPart(player) : NOTHING_SHARED), ...WITHHELD }
  }

  return {
    me,
    viewFor,
    linkView,
    headerViews,
    nowPlaying,
    savedThemes,
    pages: pages.all,
    pageOf,
    // Replaces the fields that are given and keeps the others. A player without a page gets one
    // this way.
    change({ userId }: Player, fields: Partial<Omit<ProfilePage, 'userId'>>) {
      return pages.put({ ...pageOf(userId), ...fields })
    },
    // Keeps the id and the creation time of an existing theme, and makes them up for the first
    // one. It calls `this.change`, so it has to be called on the object that `createProfiles`
    // returns, not as a detached function.
    changeTheme(player: Player, changes: ThemeFields) {
      const at = new Date(now()).toISOString()
      const old = pageOf(player.userId).theme ?? { profileThemeId: randomUUID(), createdAt: at, updatedAt: at }
      const theme = { ...changeTheme(old, changes), updatedAt: at }
      this.change(player, { theme })
      return theme
    },
    /** Adds links for newly linked accounts, and removes those of unlinked ones. */
    matchAccounts(player: Player) {
      // Reads the accounts from the player who is passed in, so that has to be the record after
      // the linking or unlinking.
      pages.put(withAccountLines(pageOf(player.userId), player))
    },
    // The first visit finds no record and counts as 0 + 1. Later ones raise the count and replace
    // the time, so the times of earlier visits aren't kept.
    noteVisit({ userId: visitorId }: Player, visitedId: string) {
      const count = (visits.get(`${visitorId} ${visitedId}`)?.count ?? 0) + 1
      visits.put({ visitorId, visitedId, count, lastAt: new Date(now()).toISOString() })
    },
    /** How many visits the profile has had since then. */
    viewsOf: ({ userId }: Player, since: number) =>
      visits
        .filter(({ visitedId, lastAt }) => visitedId === userId && Date.parse(lastAt) >= since)
        .reduce((sum, { count }) => sum + count, 0),
    async forget(player: Player) {
      // Has to be read before the page is removed, since `pageOf` would return an empty page
      // afterwards and the images would stay behind.
      const images = pageOf(player.userId).links.map(({ image }) => image)
      pages.remove(({ userId }) => userId === player.userId)
      savedThemes.remove(({ ownerId }) => ownerId === player.userId)
      // Removes visits in both directions: those the player made, and those made to them.
      visits.remove(({ visitorId, visitedId }) => [visitorId, visitedId].includes(player.userId))
      nowPlaying.stop(player)
      // The files go last, when the page that named the links' images is already gone. The
      // player's own record isn't removed here.
      await files.remove(player.picture, player.banner, ...images)
    },
  }
}
