import { findGameById } from '../games/catalogue.ts'
import type { Post } from './records.ts'

/** The hashtags that find a post: those in its caption, and that of its game. */
export function hashtagsOf({ caption = '', gameId }: Post): string[] {
  const written = Array.from(caption.matchAll(/#([\p{L}\p{Nd}_]+)/gu), ([, tag = '']) => tag.toLowerCase())
  const game = findGameById(gameId)
  return game ? [...written, game.hashtag] : written
}
