/*
 * Turns stored players, follows, games, posts, clips and notifications into the objects that
 * clients receive. `createViews` closes over the store, the files and the clock, and its functions
 * build on each other: `person` is the core of every profile, and posts and notifications embed it
 * through `personById`. File names become addresses on the way out, and counts are worked out
 * afresh on each call. `pageOf` stands apart and cuts any list into pages.
 */
import { findGame, games } from './data/games.ts'
import type { CloudClip, Follow, Game, Notification, Player, Post } from './data/records.ts'
import type { Store } from './data/store.ts'
import type { Files } from './media/files.ts'

export type Views = ReturnType<typeof createViews>

/** The desktop reports every minute; one that fell silent has stopped. */
const NOW_PLAYING_MS = 3 * 60_000

/**
 * A follow that still carries a request id is waiting for approval and doesn't count as following.
 */
const accepted = (follow: Follow) => !follow.requestId

/**
 * Renames each key for the client: a link kept under `twitch` comes out as `twitchProfile`.
 */
const integrations = (player: Player) =>
  Object.fromEntries(Object.entries(player.integrations).map(([platform, link]) => [`${platform}Profile`, link]))

/** Turns kept rows into what clients receive. */
export function createViews({ store, files, now }: { store: Store; files: Files; now: () => number }) {
  // Lets optional files pass through: no file gives undefined instead of a call to
  // `files.address`.
  const address = (file: string | undefined) => (file ? files.address(file) : undefined)

  /** What every list shows of a player: name, picture, badges. */
  function person(player: Player) {
    return {
      userId: player.userId,
      displayName: player.displayName,
      profilePictureLink: address(player.picture) ?? null,
      verified: player.verified,
      staff: player.staff,
      developer: player.developer,
      userTag: player.userTag,
    }
  }

  // Gives null when no player is kept under this id, so a post or notification can outlive its
  // author's record.
  function personById(userId: string | undefined) {
    const player = store.players.get(userId ?? '')
    return player ? person(player) : null
  }

  function counts(player: Player) {
    // Goes through all follows on each call. Pending requests are left out, and the crowd's number
    // is added: 12 accepted followers and a crowd of 300 give 312.
    const followers = store.follows.filter((each) => accepted(each) && each.followedId === player.userId).length
    const following = store.follows.filter((each) => accepted(each) && each.followerId === player.userId).length
    return { followerCount: followers + player.crowd.followers, followingCount: following + player.crowd.following }
  }

  /** The player's own record, with everything that only they may see. */
  function me(player: Player) {
    // The order of the spreads matters. `publicProfile` sets both counts to null if the player
    // hides them, and the later `counts` puts the real numbers back for the player's own eyes.
    return {
      ...publicProfile(player),
      ...player.settings,
      ...counts(player),
      email: player.email,
      birthDate: player.birthDate,
      locale: player.locale,
    }
  }

  function publicProfile(player: Player) {
    const { privateAccount, hideFollowerCount, showBadgesOnShared, connectionPrivacy } = player.settings
    const game = findGame(player.favoriteGame)
    const playing = store.nowPlaying.get(player.userId)
    // Seen at 12:00:00, a game still counts as being played at 12:02:59 but no longer at 12:03:00.
    // Without a record this is undefined, which gives null below.
    const isPlaying = playing && now() - Date.parse(playing.seenAt) < NOW_PLAYING_MS
    return {
      ...person(player),
      bio: player.bio,
      pronouns: player.pronouns ?? null,
      bannerImageLink: address(player.banner) ?? null,
      createdAt: player.createdAt,
      privateAccount,
      hideFollowerCount,
      showBadgesOnShared,
      connectionPrivacy,
      ...(hideFollowerCount ? { followerCount: null, followingCount: null } : counts(player)),
      favoriteGame: game ? { externalGame: externalGame(game) } : null,
      nowPlaying: isPlaying
        ? { ...playing, externalGame: externalGame(games.find(isGame(playing.externalGameId))) }
        : null,
      links: [],
      ...integrations(player),
    }
  }

  /** What strangers see of a private player. */
  function restrictedProfile(player: Player) {
    const { privateAccount, hideFollowerCount, showBadgesOnShared, connectionPrivacy } = player.settings
    // Leaves out the banner, pronouns, games and linked accounts, and empties the bio. The
    // follower counts stay, unless the player hides them.
    return {
      ...person(player),
      createdAt: player.createdAt,
      profileRestricted: true,
      privateAccount,
      hideFollowerCount,
      showBadgesOnShared,
      connectionPrivacy,
      connectionCount: 0,
      ...(hideFollowerCount ? { followerCount: null, followingCount: null } : counts(player)),
      bio: '',
      links: [],
    }
  }

  function followState(viewerId: string, otherId: string) {
    // The key is the follower's id, a space, then the followed player's id. Swapping the two asks
    // about the opposite direction, as the next line does.
    const own = store.follows.get(`${viewerId} ${otherId}`)
    const theirs = store.follows.get(`${otherId} ${viewerId}`)
    // A pending request shows up as a request id while `following` or `followedBy` stays false.
    return {
      userId: otherId,
      following: Boolean(own && accepted(own)),
      followedBy: Boolean(theirs && accepted(theirs)),
      outgoingRequestId: own?.requestId ?? null,
      incomingRequestId: theirs?.requestId ?? null,
    }
  }

  function isFriend(oneId: string, otherId: string) {
    // Friends follow each other, and both follows must have been accepted.
    const { following, followedBy } = followState(oneId, otherId)
    return following && followedBy
  }

  function isBlocked(oneId: string, otherId: string) {
    // A block works both ways, whichever of the two players made it.
    return Boolean(store.blocks.get(`${oneId} ${otherId}`) ?? store.blocks.get(`${otherId} ${oneId}`))
  }

  function externalGame(game: Game | undefined) {
    // Accepts undefined so that the result of a failed `find` can be passed straight in.
    if (!game) return null
    // The same picture serves as store image and icon. The Steam link below is given only when
    // there is a Steam id and no picture.
    const picture = address(game.picture && `pictures/${game.picture}.webp`) ?? null
    return {
      externalGameId: game.externalGameId,
      name: game.name,
      source: game.source,
      storeId: game.steamAppId ?? null,
      storeLink: game.steamAppId && !game.picture ? `https://store.steampowered.com/app/${game.steamAppId}` : '',
      storeImageUrl: picture,
      iconUrl: picture,
      description: game.description ?? null,
      genres: game.genres?.join(', ') ?? null,
      developer: game.developer ?? null,
      publisher: game.developer ?? null,
      platforms: [
        { externalGameId: game.externalGameId, source: game.source, storeId: game.steamAppId ?? null, storeLink: null },
      ],
      pathlumeEligible: Boolean(game.picture),
    }
  }

  function postGame({ gameId, gameName }: Post) {
    const game = games.find(isGame(gameId))
    // A game that isn't in the catalogue keeps just the name typed with the post. Without a name
    // the post has no game.
    if (!game) return gameName ? { gameTitle: gameName } : undefined
    const picture = address(game.picture && `pictures/${game.picture}.webp`)
    return {
      gameTitle: game.name,
      hashtag: game.hashtag,
      externalGameId: game.externalGameId,
      gameCoverImageLink: picture,
      gameIconLink: picture,
      pathlumeEligible: Boolean(game.picture),
    }
  }

  function post(row: Post, viewerId?: string) {
    // `reactions` is keyed by user, so each player has at most one.
    const kinds = Object.values(row.reactions)
    const likes = kinds.length + row.crowd.likes
    // The crowd's likes start the LIKE count. With a crowd of 10 and the reactions LIKE, LIKE and
    // WOW, the counts are LIKE 12 and WOW 1, and `likeCount` is 13.
    const reactionCounts: Record<string, number> = { LIKE: row.crowd.likes }
    for (const kind of kinds) reactionCounts[kind] = (reactionCounts[kind] ?? 0) + 1
    // Without a viewer this is undefined, so `liked` is false and `viewerReaction` null.
    const viewerReaction = viewerId ? row.reactions[viewerId] : undefined
    return {
      postId: row.postId,
      slug: row.slug,
      postType: 'MEDIA',
      author: personById(row.authorId),
      createdAt: row.createdAt,
      title: row.title,
      caption: row.caption,
      mentions: mentionsIn(row.caption),
      media: row.media.map((item) => ({
        mediaType: item.mediaType,
        source: item.mediaType === 'VIDEO' ? 'KESTOVA_CLIP' : 'UPLOAD',
        mediaLink: files.address(item.file),
        posterUrl: address(item.poster),
        durationSec: item.durationSec,
      })),
      game: postGame(row),
      ugc: row.ugc,
      status: 'READY',
      viewCount: row.viewCount,
      commentCount: row.commentCount,
      topComment: row.topComment && { author: personById(row.topComment.authorId), body: row.topComment.body },
      liked: viewerReaction !== undefined,
      viewerReaction: viewerReaction ?? null,
      likeCount: likes,
      reactionCounts,
      likerSample: Object.keys(row.reactions).slice(0, 3).map(personById),
      reposted: viewerId !== undefined && row.reposterIds.includes(viewerId),
      repostCount: row.reposterIds.length + row.crowd.reposts,
    }
  }

  function mentionsIn(text = '') {
    // Names are compared in lower case, and the set drops repeats. A name ends at the first
    // character that isn't a letter, digit, underscore or hyphen, so a display name with a space
    // can't be matched.
    const names = new Set(Array.from(text.matchAll(/@([\p{L}\p{Nd}_-]+)/gu), (match) => match[1]?.toLowerCase()))
    // The result follows the order of the stored players, not the order in the text. Names that
    // nobody has are ignored.
    return store.players.filter(({ displayName }) => names.has(displayName.toLowerCase())).map(person)
  }

  function clip(row: CloudClip) {
    // The fields named here are held back or replaced. Everything in `rest` goes to the client, so
    // a new private field of a clip must be added to this list.
    const { ownerId, file, poster, filmstrip, sharedBy, sharedFrom, companions, ...rest } = row
    return {
      ...rest,
      clipUrl: files.address(file),
      posterUrl: address(poster),
      filmstripUrl: address(filmstrip),
      sharedByDisplayName: store.players.get(sharedBy ?? '')?.displayName,
    }
  }

  function notification(row: Notification) {
    const { userId, actorId, ...rest } = row
    const actor = personById(actorId)
    // The row's own metadata is spread last and wins over the actor's fields. Without a known
    // actor it is passed on unchanged.
    const metadata = actor
      ? {
          actorUserId: actor.userId,
          actorDisplayName: actor.displayName,
          ...(actor.profilePictureLink && { actorAvatarUrl: actor.profilePictureLink }),
          ...row.metadata,
        }
      : row.metadata
    // `rest` still contains the stored metadata, so the merged `metadata` has to come after it.
    return { ...rest, targetUserId: userId, actor, metadata }
  }

  return {
    person,
    personById,
    me,
    publicProfile,
    restrictedProfile,
    followState,
    isFriend,
    isBlocked,
    externalGame,
    post,
    clip,
    notification,
  }
}

/**
 * Returns a test for `find`. It is defined below its users, which works because they run only
 * after the module has loaded.
 */
const isGame = (id: string | undefined) => (game: Game) => game.externalGameId === id

/** One page of a list, as paged answers give it. */
export function pageOf<Row, View>(rows: readonly Row[], query: URLSearchParams, view: (row: Row) => View) {
  // A missing, zero or unreadable size becomes 20, and others are held between 1 and 100: 500
  // gives 100 and -5 gives 1.
  const size = Math.min(Math.max(Number(query.get('size')) || 20, 1), 100)
  // Pages count from 0. A missing, unreadable or negative number gives the first page.
  const number = Math.max(Number(query.get('page')) || 0, 0)
  // With 45 rows and size 20 there are 3 pages, and page 2 holds the last 5 rows. A page past the
  // end is empty, and an empty list has 0 pages.
  return {
    content: rows.slice(number * size, (number + 1) * size).map(view),
    page: { number, size, totalElements: rows.length, totalPages: Math.ceil(rows.length / size) },
  }
}
