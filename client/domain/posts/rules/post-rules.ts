import { computed, type ComputedRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useClock } from '../../../core/time/clock.ts'
import { formatCompactTime } from '../../../core/time/relative-time.ts'
import type { Post, ReactionKind } from '../post.ts'

const JUST_NOW_MS = 60_000
const STARS = 5

export const reactionIcons: Readonly<Record<ReactionKind, string>> = {
  LIKE: 'pixel-heart',
  FUNNY: 'pixel-funny',
  SHOCKED: 'pixel-shocked',
  SAD: 'pixel-sad',
}

/** The icon of a reaction that has been given. */
export const givenReactionIcon = (kind: ReactionKind) => (kind === 'LIKE' ? 'pixel-heart-filled' : reactionIcons[kind])

/** When a post or comment was written: "Just now", "5m", "Tue", "Mar 4". */
export function useRelativeStamp(time: () => string): ComputedRef<string> {
  const { t, locale } = useI18n()
  const clock = useClock()
  return computed(() => {
    const isNew = clock.value.getTime() - Date.parse(time()) < JUST_NOW_MS
    return isNew ? t('social.postCard.justNow') : formatCompactTime(time(), locale.value, clock.value)
  })
}

const compactFormats = new Map<string, Intl.NumberFormat>()

function compactFormatOf(locale: string) {
  const known = compactFormats.get(locale)
  if (known) return known
  const format = new Intl.NumberFormat(locale, { notation: 'compact', maximumFractionDigits: 1 })
  compactFormats.set(locale, format)
  return format
}

/** 1,234 as "1.2K", in the player's language. */
export function useCompactCount(): (count: number) => string {
  const { locale } = useI18n()
  return (count) => compactFormatOf(locale.value).format(count)
}

/** Such a post shows to its author alone, who is told why. */
export const isModerationBlocked = (status: Post['status']) => status === 'FAILED' || status === 'HELD'

export const moderationMessageKey = (status: Post['status']) =>
  status === 'HELD' ? 'social.postCard.held' : 'social.postCard.failed'

/** The still that stands for a post in lists. */
export function postPreviewImage({ media: [first] }: Pick<Post, 'media'>): string | undefined {
  return (first?.mediaType === 'IMAGE' ? first.mediaLink : first?.posterUrl) || undefined
}

/** One icon a star, for a rating from 0 to 5 in halves. */
export const starIcons = (rating: number): readonly string[] =>
  Array.from({ length: STARS }, (_, index) => {
    const missing = index + 1 - rating
    if (missing <= 0) return 'tabler-star-filled'
    return missing <= 0.5 ? 'tabler-star-half-filled' : 'tabler-star'
  })
