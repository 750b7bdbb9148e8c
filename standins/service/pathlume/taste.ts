import { chance } from '../data/sample-random.ts'
import type { Game } from '../games/records.ts'

export const LIKES_FOR_PERSONALITY = 10

/** What the games of each kind of player are filed under. */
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

/** The kind of game that the player likes far more often than chance would explain. */
export function personalityOf(liked: readonly Game[], all: readonly Game[]): string | null {
  if (liked.length < LIKES_FOR_PERSONALITY) return null
  const surprise = ([, words]: readonly [string, readonly string[]]) => shareOf(words, liked) / shareOf(words, all) || 0
  return Object.entries(personalities).toSorted((a, b) => surprise(b) - surprise(a))[0]?.[0] ?? null
}

/** Orders games for a player: first what is like the liked ones, then what others think highly of. */
export function createTaste(liked: readonly Game[], disliked: readonly Game[], seed: string) {
  const weights = new Map<string, number>()
  const weigh = (games: readonly Game[], weight: number) => {
    for (const word of games.flatMap(wordsOf)) weights.set(word, (weights.get(word) ?? 0) + weight)
  }
  weigh(liked, 1)
  weigh(disliked, -0.5)

  function fit(game: Game) {
    const words = wordsOf(game)
    return words.reduce((sum, word) => sum + (weights.get(word) ?? 0), 0) / Math.max(1, words.length)
  }
  const appeal = (game: Game) =>
    fit(game) + (game.score ?? 0) / 100 + (game.picture ? 2 : 0) + chance(seed, game.name) / 4

  return {
    inOrder: (games: readonly Game[]) => games.toSorted((a, b) => appeal(b) - appeal(a)),
    isBestPick: (game: Game) => fit(game) >= 1 || (game.score ?? 0) >= 90,
  }
}
