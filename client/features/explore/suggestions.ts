/*
 * Turns search results and recent terms into uniform lines for the list below the search field.
 * Each group of results is cut to its limit and mapped to lines by its own function, and a shared
 * step then adds the group's heading and a prefix to the value. If anything was found, a last line
 * leads to the full search. The texts are translated when the lines are made, so they must be made
 * again after a change of language.
 */
import { useI18n } from 'vue-i18n'
import type { RouteLocationRaw } from 'vue-router'
import { formatGamePlatforms } from '../../domain/games/game-sources.ts'
import type { Game } from '../../domain/games/game.ts'
import { type Person, profilePath } from '../../domain/people/person.ts'
import { postPath } from '../../domain/posts/post.ts'
import { postPreviewImage } from '../../domain/posts/rules/post-rules.ts'
import { formatScore, reviewRoute } from '../../domain/reviews/rating.ts'
import { useCompactCount } from '../../i18n/compact-count.ts'
import { exploreSearchRoute } from './explore-query.ts'
import type { FoundItems } from './use-search-result.ts'

/** A line below the search field. */
export interface Suggestion {
  readonly kind: 'recent' | 'game' | 'post' | 'player' | 'playlist' | 'review' | 'hashtag' | 'all'
  /**
   * Identifies the line. Results have their group in front, while recent terms and the last line
   * use the bare text.
   */
  readonly value: string
  readonly label: string
  readonly group?: string | undefined
  readonly icon: string
  readonly picture?: string | null | undefined
  readonly meta?: string
  /**
   * Only set for players, whose lines have no picture of their own.
   */
  readonly player?: Person
  /** Where the line leads. Games may also open in a dialog. */
  readonly to: RouteLocationRaw
  readonly game?: Game
}

/**
 * At most 16 results are shown, and the line that leads to all of them makes 17.
 */
const LIMITS = { games: 3, posts: 3, players: 3, playlists: 2, reviews: 2, hashtags: 3 }

/**
 * Leaves out empty, missing and false parts, so no separator is left without a text beside it.
 */
const joined = (...parts: readonly unknown[]) => parts.filter(Boolean).join(' · ')

/** The lines below the search field. */
export function useSuggestionRows() {
  const { t, locale } = useI18n()
  const compact = useCompactCount()
  const text = (name: string, values: Record<string, unknown> = {}) => t(`globalSearch.${name}`, values)
  // Gives false for no views, which the joined text then leaves out. The count is passed twice:
  // shortened for display, and as a number to choose the plural form.
  const viewsOf = (count = 0) => count > 0 && t('social.postCard.views', { count: compact(count) }, count)

  const gameMeta = (game: Game) => joined(text('meta.game'), formatGamePlatforms(game))

  function found({ games, posts, users, playlists, reviews, hashtags }: FoundItems): Suggestion[] {
    // The groups appear in the order of the calls below, and an empty group adds no lines.
    const some = <Item>(group: keyof typeof LIMITS, items: readonly Item[], row: (item: Item) => Suggestion) =>
      items.slice(0, LIMITS[group]).map((item) => {
        const suggestion = row(item)
        // The prefix comes after the spread, so it replaces the bare id: a post "p1" gets "posts
        // p1". Equal ids or names in two groups thus stay distinct.
        return { ...suggestion, value: `${group} ${suggestion.value}`, group: text(`groups.${group}`) }
      })
    return [
      ...some('games', games, (game) => ({
        kind: 'game',
        value: game.externalGameId,
        label: game.name,
        icon: 'pixel-gamepad',
        picture: game.storeImageUrl,
        meta: gameMeta(game),
        to: '',
        game,
      })),
      ...some('posts', posts, (post) => ({
        kind: 'post',
        value: post.postId,
        label: post.title?.trim() || post.caption?.trim() || text('untitled'),
        icon: 'tabler-photo',
        picture: postPreviewImage(post),
        meta: joined(post.author.displayName, viewsOf(post.viewCount)),
        to: postPath(post),
      })),
      ...some('players', users, (player) => ({
        kind: 'player',
        value: player.userId,
        label: player.displayName,
        icon: 'tabler-user',
        player,
        to: profilePath(player.displayName),
      })),
      ...some('playlists', playlists, ({ playlistId, title, coverImageLink, previewGames, user, itemCount }) => ({
        kind: 'playlist',
        value: playlistId,
        label: title,
        icon: 'pixel-playlist',
        picture: coverImageLink || previewGames?.[0]?.imageUrl,
        meta: joined(user.displayName, t('pages.explore.playlist.games', { count: itemCount }, itemCount)),
        to: { name: 'playlist-details', params: { playlistId } },
      })),
      ...some('reviews', reviews, (review) => {
        // A review without a comment is labelled with its game's name, or with nothing if the game
        // is missing, too.
        const { comment, externalGame: game, user, rating } = review
        const stars = text('meta.stars', { score: formatScore(rating, locale.value) })
        return {
          kind: 'review',
          value: review.ratingId,
          label: comment ? text('quoted', { text: comment }) : (game?.name ?? ''),
          icon: 'pixel-reviews',
          picture: game?.iconUrl || game?.storeImageUrl,
          meta: joined(game?.name, user.displayName, stars),
          to: reviewRoute(review),
        }
      }),
      ...some('hashtags', hashtags, (tag) => ({
        kind: 'hashtag',
        value: tag,
        label: `#${tag}`,
        icon: 'tabler-hash',
        to: { name: 'hashtag', params: { tag } },
      })),
    ]
  }

  return {
    gameMeta,
    // Leads to the search itself, on its top tab, and not to an item that was found earlier.
    recent: (term: string): Suggestion => ({
      kind: 'recent',
      value: term,
      label: term,
      icon: 'tabler-clock',
      to: exploreSearchRoute(term),
    }),
    /** The lines for a result. The last one leads to everything that was found. */
    found(result: FoundItems, query: string): Suggestion[] {
      // This calls the inner function above, not this method, because a method's name isn't a
      // variable in its own body.
      const rows = found(result)
      // Without results, the line that leads to all of them is left out, too.
      if (rows.length === 0) return []
      const label = text('seeAll', { query })
      return [...rows, { kind: 'all', value: query, label, icon: 'tabler-search', to: exploreSearchRoute(query) }]
    },
  }
}
