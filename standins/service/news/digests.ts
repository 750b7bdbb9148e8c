import { chance } from '../data/sample-random.ts'
import type { Store } from '../data/store.ts'
import { findGame, findGameById } from '../games/catalogue.ts'
import { gameView } from '../games/views.ts'
import type { Files } from '../media/files.ts'
import type { Player } from '../people/records.ts'
import type { Playlists } from '../playlists/playlists.ts'
import { gameNews, generalNews, type NewsItem } from './samples.ts'

/** When the weekly digest of a player was started. */
interface Digest {
  userId: string
  week: string
  begunAt: number
}

const DAY_MS = 86_400_000
const WEEK_MS = 7 * DAY_MS
/** The first Friday of 1970, at nine o'clock. */
const FIRST_ROUNDUP = DAY_MS + 9 * 3_600_000
/** How long it takes to write a digest. */
const MAKING_MS = 5_000
const THIS_WEEK = 0.7

const roundupBefore = (now: number) => now - ((now - FIRST_ROUNDUP) % WEEK_MS)

function isoWeekOf(time: number): string {
  // A week belongs to the year of its Thursday, which is the day before the digest.
  const thursday = new Date(time - DAY_MS)
  const year = thursday.getUTCFullYear()
  const week = Math.floor((thursday.getTime() - Date.UTC(year, 0, 1)) / WEEK_MS) + 1
  return `${year}-W${String(week).padStart(2, '0')}`
}

const linkTo = (title: string) =>
  `https://news.example/${title
    .toLowerCase()
    .replaceAll(/[^\p{L}\p{Nd}]+/gu, '-')
    .replace(/-$/, '')}`

interface NewsOptions {
  store: Store
  files: Files
  playlists: Playlists
  now: () => number
}

/** A digest of the news about a player's games, each Friday. It is written when the player first asks for it. */
export function createDigests({ store, files, playlists, now }: NewsOptions) {
  const digests = store.table<Digest>('news-digests', ({ userId }) => userId)

  const pictureOf = ({ picture }: Pick<NewsItem, 'picture'>) =>
    picture ? files.address(`pictures/${picture}.webp`) : null

  function gamesOf(player: Player): Set<string> {
    const ids = [
      player.favoriteGame,
      ...playlists.ownedBy(player).flatMap(({ items }) => items.map((item) => item.externalGameId)),
    ]
    return new Set(ids.flatMap((id) => findGameById(id)?.name ?? []))
  }

  function write(player: Player, { week, begunAt }: Digest) {
    const followed = gamesOf(player)
    const items = gameNews.filter(({ game, title }) => followed.has(game) && chance('news', week, title) < THIS_WEEK)
    const articles = items.map((item) => {
      const game = findGame(item.game)
      const view = game && gameView(files, game)
      return {
        articleId: `${week}-${linkTo(item.title).split('/').at(-1)}`,
        title: item.title,
        summary: item.summary,
        url: linkTo(item.title),
        source: item.source,
        gameId: null,
        externalGameId: view?.externalGameId ?? null,
        gameTitle: item.game,
        imageUrl: pictureOf(item),
        gameCoverUrl: view?.storeImageUrl ?? null,
      }
    })
    return {
      generatedAt: new Date(begunAt + MAKING_MS).toISOString(),
      isoWeek: week,
      articles,
      prose: null,
      coveredGameIds: [],
      generalNews: generalNews.map(({ title, summary, ...item }) => ({
        url: linkTo(title),
        title,
        summary,
        imageUrl: pictureOf(item),
      })),
    }
  }

  return {
    /** Undefined if the player has joined since the last Friday; `working` while the digest is being written. */
    latestFor(player: Player) {
      const due = roundupBefore(now())
      if (Date.parse(player.createdAt) > due) return undefined
      const week = isoWeekOf(due)
      const known = digests.get(player.userId)
      const digest = known?.week === week ? known : digests.put({ userId: player.userId, week, begunAt: now() })
      return now() - digest.begunAt < MAKING_MS ? 'working' : write(player, digest)
    },
    forget({ userId }: Player) {
      digests.remove((each) => each.userId === userId)
    },
  }
}
