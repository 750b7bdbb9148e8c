import type { VodSettings } from '../../../../shared/bridge/vod.ts'

/** Every recording is kept and looked through; nothing is fetched. */
export const VOD_SETTINGS: VodSettings = {
  keepLocalVods: 'forever',
  convertMkvOnImport: true,
  importFromTwitch: false,
  socialMoments: true,
}
