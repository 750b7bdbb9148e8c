import { findGameById } from '../games/catalogue.ts'
import { gameView } from '../games/views.ts'
import type { Service } from '../topics.ts'
import type { Review } from './records.ts'

export function reviewView({ files, people }: Pick<Service, 'files' | 'people'>, review: Review) {
  const { userId, externalGameId, ...fields } = review
  const game = findGameById(externalGameId)
  return { ...fields, user: people.card(userId), externalGame: game ? gameView(files, game) : null }
}
