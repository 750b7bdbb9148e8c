/*
 * Builds the claims that the table is given as samples, from one list of decided claims and one of
 * waiting claims. Names of players and games are turned into ids when the function is called.
 */
import { findGame } from '../games/catalogue.ts'
import { idOf } from '../people/samples.ts'
import type { GameClaim } from './records.ts'

const waiting: readonly [player: string, game: string, day: string, message?: string][] = [
  ['halvard', 'Longnight', '2026-12-28', 'I did the weather and the wood. The credits name me under “cold things”.'],
  ['Käthe', 'Saltmere', '2026-12-19'],
  ['juno_exe', 'Emberwake', '2026-12-02', 'It’s my game, I just play it a lot!!'],
]

/**
 * The note decides the status: the Emberwake entry has one and becomes REJECTED, while Pocket
 * Derby has none and becomes APPROVED.
 */
const samples: readonly [player: string, game: string, day: string, note?: string][] = [
  ['rook-and-rye', 'Gloamwood', '2026-03-02'],
  ['rook-and-rye', 'Pocket Derby', '2026-05-19'],
  ['rook-and-rye', 'Emberwake', '2026-10-08', 'The page lists another studio. Send us one that names yours.'],
  ['Kestrel', 'Hollow Reach', '2025-11-24'],
]

/**
 * Ids are numbered from one by position, so reordering a list changes them. The separate
 * "claim-waiting-" prefix keeps the two lists from using the same id.
 */
export const sampleGameClaims = (): GameClaim[] => [
  ...samples.map(([player, game, day, note], index): GameClaim => ({
    claimId: `claim-${index + 1}`,
    userId: idOf(player),
    externalGameId: findGame(game)?.externalGameId ?? '',
    proofUrl: 'https://studio.example/games',
    status: note ? 'REJECTED' : 'APPROVED',
    createdAt: `${day}T10:30:00.000Z`,
    reviewedAt: `${day}T16:05:00.000Z`,
    reviewNote: note ?? null,
  })),
  ...waiting.map(([player, game, day, message], index): GameClaim => ({
    claimId: `claim-waiting-${index + 1}`,
    userId: idOf(player),
    externalGameId: findGame(game)?.externalGameId ?? '',
    proofUrl: 'https://studio.example/people',
    contactEmail: `${idOf(player)}@studio.example`,
    message,
    status: 'PENDING',
    createdAt: `${day}T21:12:00.000Z`,
    reviewNote: null,
  })),
]
