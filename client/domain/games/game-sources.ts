import type { Game } from './game.ts'

const NAMES: Readonly<Record<string, string>> = {
  STEAM: 'Steam',
  EPIC: 'Epic Games',
  NINTENDO: 'Nintendo',
  XBOX: 'Xbox',
  PLAYSTATION: 'PlayStation',
  STANDALONE: 'Standalone',
}

/** The shop or console behind a game's entry, as players know it. */
export const gameSourceLabel = (source = '') => NAMES[source] ?? source

const CATALOGUE_HOST = /(^|\.)igdb\.com$/

/** Whose page a game's link opens: its shop's, or that of the catalogue that only lists it. */
export const gameStoreLabel = ({ storeLink, source }: Pick<Game, 'storeLink' | 'source'>) =>
  CATALOGUE_HOST.test(URL.parse(storeLink ?? '')?.hostname ?? '') ? 'IGDB' : gameSourceLabel(source)

const ICONS: Readonly<Record<string, string>> = {
  STEAM: 'tabler-brand-steam',
  EPIC: 'tabler-building-store',
  NINTENDO: 'tabler-brand-nintendo-switch',
  XBOX: 'tabler-brand-xbox',
  PLAYSTATION: 'tabler-brand-playstation',
  ROBLOX: 'tabler-brand-roblox',
}
export const gameSourceIcon = (source = '') => ICONS[source] ?? 'tabler-world'

const DEVICES: Readonly<Record<string, string>> = {
  NINTENDO: 'tabler-brand-nintendo-switch',
  XBOX: 'tabler-brand-xbox',
  PLAYSTATION: 'tabler-brand-playstation',
}
/** What a game is played on. */
export const gameDeviceIcon = (source = '') => DEVICES[source] ?? 'tabler-device-desktop'

/** Where games are sold, in the order in which screens offer them. */
export const storeSources = ['STEAM', 'EPIC', 'NINTENDO', 'XBOX', 'PLAYSTATION'] as const

/** Such games come from no shop, so none is named. */
export const isStandaloneSource = (source: unknown) => String(source).toUpperCase() === 'STANDALONE'

/** Who sells a game, for the line under its name. */
export function formatGamePlatforms({ source = '', platforms = [] }: Game): string {
  const shops = platforms.flatMap((each) => (isStandaloneSource(each.source) ? [] : gameSourceLabel(each.source)))
  if (shops.length > 0) return shops.join(' · ')
  return isStandaloneSource(source) ? '' : gameSourceLabel(source)
}
