import { useI18n } from 'vue-i18n'
import { isDesktop } from '../../core/build.ts'
import { desktopDownloadLink } from '../../core/navigation/download-links.ts'
import type { AchievementProgress, EarnedAchievement } from './achievements-api.ts'

const ICONS: Readonly<Record<string, string>> = {
  TAKE_A_TOUR: 'tabler-compass',
  CERTIFIED_CLIPPER: 'tabler-video',
  PRO_DESIGNER: 'tabler-palette',
  SNIPPY: 'tabler-camera',
  FIND_YOUR_STYLE: 'tabler-sparkles',
  ASSIMILATION: 'tabler-plug-connected',
  FRIEND_OF_A_FRIEND: 'tabler-users',
  PUBLISH_STYLE_PACK: 'tabler-upload',
  FIRST_STYLED_RENDER: 'tabler-wand',
  FIRST_VOD: 'tabler-device-tv',
  FIVE_FRIENDS: 'tabler-users-group',
  MOBILE_APP: 'tabler-device-mobile',
  RENDER_50: 'tabler-movie',
  CLIPS_100: 'tabler-video-plus',
  CLIPS_500: 'tabler-video-plus',
  SNIPS_100: 'tabler-camera',
  SNIPS_500: 'tabler-camera',
  VOD_EXPORT: 'tabler-share-3',
  SOCIAL_100: 'tabler-heart-handshake',
  GIVE_TWENTY_RATINGS: 'tabler-star',
  FIRST_PLAYLIST: 'tabler-playlist',
  PLAYLIST_LIKES: 'tabler-thumb-up',
  KESTOVA_DISCORD_BOOSTER: 'tabler-brand-discord',
  SIX_MONTHS: 'tabler-calendar',
  ANNUAL: 'tabler-award',
  GAME_JAM_WINNER: 'tabler-trophy',
}
const DESKTOP_ONLY = new Set(['CERTIFIED_CLIPPER', 'SNIPPY', 'FIND_YOUR_STYLE'])

export const achievementIcon = (code: string) => ICONS[code] ?? 'tabler-medal'

export const hasSteps = ({ target }: AchievementProgress) => target > 1

/** Whether it can only be earned in the desktop app, and this isn't that. */
export const needsDesktop = ({ code, earnedAt }: AchievementProgress) =>
  !earnedAt && DESKTOP_ONLY.has(code) && !isDesktop()

export type QuestAction =
  | { readonly kind: 'route'; readonly route: string }
  | { readonly kind: 'download'; readonly link: string }

/** What a player on this page can do next for it. */
export function questAction(item: AchievementProgress, currentPath: string): QuestAction | undefined {
  if (item.earnedAt) return undefined
  if (needsDesktop(item)) {
    const link = desktopDownloadLink()
    return link ? { kind: 'download', link } : undefined
  }
  const { linkRoute } = item
  return linkRoute && linkRoute !== currentPath ? { kind: 'route', route: linkRoute } : undefined
}

const codeOf = (item: AchievementProgress | EarnedAchievement) =>
  'achievementCode' in item ? item.achievementCode : item.code

/** Titles and descriptions in the player's language. */
export function useAchievementTexts() {
  const { t, locale } = useI18n()
  const text = (part: 'title' | 'description') => (item: AchievementProgress | EarnedAchievement) =>
    t(`achievements.catalog.${codeOf(item)}.${part}`, item[part])

  return {
    titleOf: text('title'),
    descriptionOf: text('description'),
    dateOf: (time: string) => new Date(time).toLocaleDateString(locale.value, { dateStyle: 'medium' }),
  }
}
