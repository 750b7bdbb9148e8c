import { chance } from '../data/sample-random.ts'
import type { Game } from '../games/records.ts'

export const LIKES_FOR_PERSONALITY = 10

/** The genres and tags that each personality likes. */
const personalities: Readonly<Record<string, readonly string[]>> = {
  MASOCHIST: ['Difficult', 'Horror'],
  PLATFORMER: ['Platformer', 'Arcade'],
  NOSTALGIST: ['PixelArt', 'Toys', 'Puzzle'],
  ARCHITECT: ['Crafting', 'Management', 'Simulation'],
  STRATEGIST: ['Strategy', 'Tactical'],
  COZY: ['Relaxing', 'Puzzle'],
  STORYSEEKER: ['StoryDriven', 'RPG'],
  WANDERER: ['OpenWorld', 'Exploration', 'Adventure'],
  COMBAT_VET: ['Shooter', 'Action'],
  SOCIAL_BUTTERFLY: ['CoOp', 'Multiplayer', 'Party', 'TeamBased'],
}

const wordsOf = ({ genres = [], tags = [], themes = [] }: Game) => [...genres, ...tags, ...themes]

const shareOf = (words: readonly string[], games: readonly Game[]) =>
  games.filter((game) => wordsOf(game).some((word) => words.includes(word))).length / Math.max(1, games.length)

/** The personality whose games the player likes far more often than chance would explain. */
export function personalityOf(liked: readonly Game[], all: readonly Game[]): string | null {
  if (liked.length < LIKES_FOR_PERSONALITY) return null
  const surprise = ([, words]: readonly [string, readonly string[]]) => shareOf(words, liked) / shareOf(words, all) || 0
  return Object.entries(personalities).toSorted((a, b) => surprise(b) - surprise(a))[0]?.[0] ?? null
}

const countIn = (games: readonly Game[], word: string) => games.filter((game) => wordsOf(game).includes(word)).length

/** Sorts games for a player by how similar they are to those that the player likes. */
export function createTaste(liked: readonly Game[], disliked: readonly Game[], seed: string) {
  const weights = new Map<string, number>()
  for (const word of new Set([...liked, ...disliked].flatMap(wordsOf))) {
    weights.set(word, countIn(liked, word) - countIn(disliked, word))
  }
  const most = Math.max(1, ...weights.values())

  /** From 0 to 1, where 1 is a game of the player's favourite kind. */
  const fit = (game: Game) => Math.max(0, ...wordsOf(game).map((word) => weights.get(word) ?? 0)) / most
  const appeal = (game: Game) =>
    (game.picture ? 3 : 0) + fit(game) + (game.score ?? 0) / 100 + chance(seed, game.name) / 4

  return {
    inOrder: (games: readonly Game[]) => games.toSorted((a, b) => appeal(b) - appeal(a)),
    /** Only some of the fitting games get the mark, because it would mean nothing if all had it. */
    isBestPick: (game: Game) =>
      (game.score ?? 0) >= (liked.length > 0 && fit(game) === 1 ? 80 : 90) && chance(seed, 'sure of', game.name) < 0.4,
  }
}
