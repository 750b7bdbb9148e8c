/*
 * Turns games and experiences into the shapes that answers use. Names of pictures and trailers
 * become addresses through `files`, and a cover falls back to the plain picture. `gameView` gives
 * the full details, with null for what is unknown, while the view for posts is short and leaves
 * missing pictures undefined.
 */
import type { Files } from '../media/files.ts'
import { experiencePicture } from './catalogue.ts'
import type { Experience, Game } from './records.ts'

export const gamePicture = (files: Files, { picture }: Game) =>
  picture ? files.address(`pictures/${picture}.webp`) : undefined

/** The game's picture as shops show it. */
const gameCover = (files: Files, game: Game) =>
  game.cover ? files.address(`pictures/${game.cover}.webp`) : gamePicture(files, game)

/**
 * The shop's fields come from the game as passed in, so a game found by a shop's own id shows that
 * shop's price, while `platforms` lists the entries of all shops.
 */
export function gameView(files: Files, game: Game) {
  const { externalGameId, name, source, storeId, storeLink, free, priceInCents, priceCurrency } = game
  const { listings, developer = null } = game
  // Becomes null here because the flags below compare with null; an undefined picture would count
  // as present.
  const picture = gamePicture(files, game) ?? null
  // Lists are joined into one text, so Emberwake's genres read 'Action, RPG'. Publisher and
  // developer show the same value.
  return {
    externalGameId,
    name,
    source,
    storeId,
    storeLink,
    storeImageUrl: gameCover(files, game) ?? null,
    iconUrl: picture,
    description: game.description ?? null,
    genres: game.genres?.join(', ') ?? null,
    developer,
    publisher: developer,
    free,
    priceInCents,
    priceCurrency,
    aggregatedRating: game.score ?? null,
    kestovaTags: game.tags?.join(', ') ?? null,
    themes: game.themes?.join(', ') ?? null,
    releaseDate: game.releasedOn ?? null,
    trailerVideoUrl: game.trailer ? files.address(`films/${game.trailer}.mp4`) : null,
    trailerSource: game.trailer ? 'STEAM' : null,
    imageValidated: picture !== null,
    platforms: listings,
    pathlumeEligible: picture !== null,
  }
}

/**
 * The picture is looked up by the experience's platform id, and the icon stays undefined if there
 * is none.
 */
export function experienceView(files: Files, experience: Experience) {
  const { ugcExperienceId, platformExperienceId, name } = experience
  const picture = experiencePicture(experience)
  return {
    ugcExperienceId,
    platformExperienceId,
    name,
    iconUrl: picture ? files.address(`pictures/${picture}.webp`) : undefined,
  }
}

/** For a game of which only the name is known. */
export const namedGameView = (gameTitle?: string) => ({
  gameTitle,
  hashtag: undefined,
  externalGameId: undefined,
  gameCoverImageLink: undefined,
  gameIconLink: undefined,
  pathlumeEligible: false,
})

/** A game as posts and hashtags show it. */
export function postGameView(files: Files, game: Game) {
  // Eligibility depends on this picture and not on the cover, just as in `gameView`.
  const picture = gamePicture(files, game)
  return {
    gameTitle: game.name,
    hashtag: game.hashtag,
    externalGameId: game.externalGameId,
    gameCoverImageLink: gameCover(files, game),
    gameIconLink: picture,
    pathlumeEligible: picture !== undefined,
  }
}
