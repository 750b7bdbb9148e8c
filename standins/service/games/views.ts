import type { Files } from '../media/files.ts'
import type { Game } from './records.ts'

export const gamePicture = (files: Files, { picture }: Game) =>
  picture ? files.address(`pictures/${picture}.webp`) : undefined

export function gameView(files: Files, game: Game) {
  const { externalGameId, name, source, steamAppId, developer = null } = game
  const picture = gamePicture(files, game) ?? null
  const storeId = steamAppId ?? null
  return {
    externalGameId,
    name,
    source,
    storeId,
    storeLink: steamAppId && !picture ? `https://store.steampowered.com/app/${steamAppId}` : '',
    storeImageUrl: picture,
    iconUrl: picture,
    description: game.description ?? null,
    genres: game.genres?.join(', ') ?? null,
    developer,
    publisher: developer,
    platforms: [{ externalGameId, source, storeId, storeLink: null }],
    pathlumeEligible: picture !== null,
  }
}
