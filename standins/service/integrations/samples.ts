/*
 * Holds the accounts on other platforms that the sample players start with, written as short
 * tuples under the players' names. `sampleAccountsOf` turns one player's tuples into an object
 * with the platforms as keys, the same shape in which linked accounts are stored on a player. The
 * settings are passed on as they are, so they must already fit what each platform's code reads;
 * those for Steam leave out `fetchedAt`, which gets its default when they are parsed.
 */
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import type { LinkedAccount } from './records.ts'

/**
 * The position gives each value its meaning, so an account with settings but no display name needs
 * `undefined` in third place.
 */
type Sample = readonly [
  platform: IntegrationPlatform,
  username: string,
  displayName?: string | undefined,
  settings?: Readonly<Record<string, unknown>>,
]

/**
 * The order of the numbers counts: all become favourites, but only the first two get an invite.
 * `servers(2, 1, 5, 6)` gives four favourites and invites for `server-2` and `server-1`.
 */
const servers = (...numbers: readonly number[]) => ({
  favoriteServerIds: numbers.map((number) => `server-${number}`),
  serverInvites: Object.fromEntries(
    numbers.slice(0, 2).map((number) => [`server-${number}`, `https://discord.gg/kestova-${number}`]),
  ),
})

/** Games as entries of a showcase, by their numbers on Steam. */
const steam = (...games: readonly string[]) => ({
  showcase: games.map((id) => ({ steamProfileDataId: `game-${id}`, dataType: 'OWNED_GAME', id })),
})

/** The linked accounts of the sample players, by the players' names. */
const samples: Readonly<Record<string, readonly Sample[]>> = {
  mirelle: [['twitch', 'mirelle_plays']],
  okto_9: [
    ['twitch', 'kestova_okto9', 'okto_9', { showSubscriberCount: true }],
    ['youtube', 'okto9-plays', 'okto_9', { selectedPlaylistIds: ['kestova-list-1', 'kestova-list-3'] }],
    ['discord', 'okto.nine', 'okto', servers(2, 1, 5, 6)],
    ['steam', 'okto_nine', undefined, steam('9900104', '9900101', '9900106', '9900102')],
  ],
  Brandt: [
    ['epicgames', 'BrandtDrives', undefined, { favoriteCarStyle: 'FENNEC' }],
    ['xbox', 'Brandt of 88'],
    ['discord', 'brandt88', 'Brandt', servers(3)],
  ],
  Tamsin: [
    ['twitch', 'tamsin_is_loud', 'Tamsin'],
    ['steam', 'tamsin_is_loud', 'Tamsin', steam('9900102', '9900101', '9900105')],
    ['discord', 'tamsin.loud', 'Tamsin', servers(5, 4, 2, 7)],
  ],
  juno_exe: [
    ['roblox', 'juno_exe_', 'juno.exe'],
    ['minecraft', 'juno_exe', undefined, { favoriteServerAddress: 'play.lanternrow.example' }],
  ],
  halvard: [
    ['minecraft', 'Halvard212', undefined, { favoriteServerAddress: 'night.polardesk.example' }],
    ['steam', 'halvard212', 'Halvard', steam('9900106', '9900104', '9900103')],
  ],
  pipsqueak: [
    ['roblox', 'pipsqueak_beeps', 'Pip'],
    ['epicgames', 'pipsqueak_beeps', undefined, { favoriteCarStyle: 'OCTANE' }],
  ],
  IlseVanDoorn: [
    ['twitch', 'kestova_ilsevandoorn', 'IlseVanDoorn'],
    [
      'youtube',
      'ilse-hauls-freight',
      'Ilse van Doorn',
      { sharedVideoOnProfile: true, selectedPlaylistIds: ['kestova-list-6'] },
    ],
    ['xbox', 'Ilse Hauls'],
  ],
  'rook-and-rye': [
    ['itchio', 'rook-and-rye', 'Rook & Rye', { selectedGameIds: ['itch-1', 'itch-2', 'itch-5'] }],
    ['discord', 'rookandrye', 'Rook & Rye', servers(4, 7)],
  ],
  Käthe: [
    ['itchio', 'kaethe-segelt', 'Käthe'],
    ['youtube', 'kaethe-segelt', 'Käthe segelt', { showRecentVideos: true }],
    ['discord', 'kaethe.segelt', 'Käthe', servers(1)],
  ],
  Yukimi_雪見: [
    ['twitch', 'kestova_yukimi', '雪見'],
    [
      'youtube',
      'yukimi-touge',
      '雪見 / Yukimi',
      { sharedVideoOnProfile: true, selectedPlaylistIds: ['kestova-list-2', 'kestova-list-5'] },
    ],
    ['xbox', 'Yukimi 88'],
    ['epicgames', 'YukimiTouge', undefined, { favoriteCarStyle: 'DOMINUS' }],
  ],
}

/**
 * A name without samples gives an empty object, not undefined, so callers can read a platform from
 * it directly. A platform may stand only once per player, because a second tuple would replace the
 * first.
 */
export const sampleAccountsOf = (name: string): Readonly<Partial<Record<IntegrationPlatform, LinkedAccount>>> =>
  Object.fromEntries(
    (samples[name] ?? []).map(([platform, username, displayName, settings]) => [
      platform,
      { username, displayName, settings, linkedAt: '2025-03-05T20:00:00.000Z' },
    ]),
  )
