import { findGameById } from '../games/catalogue.ts'
import type { Post } from './records.ts'

/** The hashtags under which a post is found: those of its caption, and its game's own. */
export function hashtagsOf({ caption = '', gameId }: Post): string[] {
  const written = Array.from(caption.matchAll(/#([\p{L}\p{Nd}_]+)/gu), ([, tag = '']) => tag.toLowerCase())
  const game = findGameById(gameId)
  return game ? [...written, game.hashtag] : written
}
