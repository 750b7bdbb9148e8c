/*
 * Builds the sample icons for the table from a fixed list of names, programs and pictures. The
 * sender and the agreeing players are picked from the sample players, with the icon's name as
 * input, and dates are counted back from the time that is passed in.
 */
import { chance, pick, pickSome } from '../data/sample-random.ts'
import { findGame } from '../games/catalogue.ts'
import { samplePlayerIds } from '../people/samples.ts'
import type { GameIcon } from './records.ts'

/**
 * An entry without the last part becomes ACTIVE and has no link. The order matters, since the
 * position gives both the id and the age.
 */
const samples: readonly [
  name: string,
  executable: string,
  picture: string,
  more?: { status?: GameIcon['status']; game?: string },
][] = [
  ['Tin Armada', 'TinArmada-Win64-Shipping.exe', 'item-anchor'],
  ['Belfry', 'belfry.exe', 'item-bell'],
  ['Facet Hunter', 'FacetHunter.exe', 'item-gem', { status: 'LOCKED' }],
  ['Under Lock', 'underlock64.exe', 'item-key'],
  ['Lamplighter’s Round', 'Lamplighter.exe', 'item-lantern', { game: 'Copper Harbor' }],
  ['Masquerade at Nine', 'Nine.exe', 'item-mask'],
  ['Second Place', 'second_place.exe', 'item-medal', { status: 'REJECTED' }],
  ['Blunt Instruments', 'Blunt-Win64-Shipping.exe', 'item-sword', { game: 'Paper Signal' }],
  ['Station Keeping', 'StationKeeping.exe', 'reach-2'],
  ['Ballot Stuffers', 'ballot.exe', 'quorum-2'],
  ['Wet Line', 'WetLine.exe', 'driftline-2', { status: 'LOCKED' }],
  ['Cinder Choir', 'CinderChoir.exe', 'emberwake-1'],
  ['Last Coal', 'lastcoal.exe', 'emberwake-2'],
  ['Leeward', 'Leeward-Win64-Shipping.exe', 'saltmere-1'],
  ['Sandbank', 'sandbank.exe', 'saltmere-2'],
  ['Wood for Two', 'woodfortwo.exe', 'longnight-1'],
  ['Balloon Payment', 'BalloonPayment.exe', 'debt-2'],
  ['Thumb Kart', 'thumbkart.exe', 'derby-1', { game: 'Pocket Derby' }],
  ['Count the Trees', 'trees.exe', 'gloamwood-1'],
  ['Ash & Black', 'AshBlack.exe', 'template-ash-and-black'],
  ['Insert Coin', 'insertcoin.exe', 'template-insert-coin', { status: 'REJECTED' }],
  ['Nachtwache', 'Nachtwache.exe', 'template-nachtwache'],
  ['Podium', 'podium_x64.exe', 'template-podium'],
  ['Split Shift', 'SplitShift.exe', 'template-split-shift'],
  ['Telemetry', 'telemetry.exe', 'template-telemetry'],
  ['Touge', 'touge.exe', 'template-touge', { status: 'LOCKED' }],
  ['Travel Log', 'TravelLog.exe', 'template-travel-log'],
]

const HOUR_MS = 3_600_000

/**
 * Entries are 31 hours apart: the first is 2 hours old, the second 33, and the last, at index 26,
 * 808 hours or almost 34 days. The picture's name serves as the digest. It can't equal the SHA-256
 * digest of an offered picture, so offers for these games never count as agreement. A chance of
 * 0.5 asks for 7 agreeing players.
 */
export const sampleGameIcons = (now: number): GameIcon[] =>
  samples.map(([displayName, executable, picture, { status, game } = {}], index): GameIcon => ({
    gameProcessIconId: `icon-${index + 1}`,
    displayName,
    executable,
    file: `pictures/${picture}.webp`,
    digest: picture,
    status: status ?? 'ACTIVE',
    submittedById: pick(samplePlayerIds, displayName),
    agreedByIds: pickSome(samplePlayerIds, Math.floor(chance('agree', displayName) * 14), displayName),
    createdAt: new Date(now - (index * 31 + 2) * HOUR_MS).toISOString(),
    linkedExternalGameId: findGame(game)?.externalGameId ?? null,
  }))
