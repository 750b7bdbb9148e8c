/*
 * Composes the small texts of a library card. `facts` takes the first case that fits: who shared
 * the item, the state of a stream recording, the name of the experience, or else game and date.
 * The locale and the scan progress are read at each call and not kept, so a render that calls the
 * returned function follows their changes.
 */
import { useI18n } from 'vue-i18n'
import type { VodSummary } from '../../../../shared/records/library.ts'
import { useClock } from '../../../core/time/clock.ts'
import { formatCompactTime, formatRelativeTime, midnight } from '../../../core/time/relative-time.ts'
import { isClip, isVod, itemDate, type LibraryItem } from '../../captures/items.ts'
import type { CloudEntry } from './cloud-entry.ts'
import { socialScanProgress } from './social-scans.ts'

const SEPARATOR = ' · '

/**
 * The line below an item's title: its facts, of which the first gives way where there is too little room, and whether a
 * clip has been posted.
 */
export function useCardTexts() {
  const { t, locale } = useI18n()
  const clock = useClock()

  function dateLabel(item: LibraryItem): string {
    const date = itemDate(item)
    // From midnight on the time is relative, before that a compact date. Both get the same clock
    // value as the comparison.
    return new Date(date) >= midnight(clock.value)
      ? formatRelativeTime(date, locale.value, 'narrow', clock.value)
      : formatCompactTime(date, locale.value, clock.value)
  }

  function scanLabel({ sessionClientId, socialScan }: VodSummary): string | undefined {
    // Undefined lets `vodLabel` go on to the counts.
    if (socialScan !== 'queued' && socialScan !== 'scanning') return undefined
    const progress = socialScanProgress(sessionClientId)
    // Compared with undefined because 0 is real progress: 0 gives " 0%", 0.426 gives " 43%", and
    // no news gives no number.
    const percent = progress === undefined ? '' : ` ${Math.round(progress * 100)}%`
    return t('pages.captures.vod.timeline.social.card') + percent
  }

  function vodLabel(vod: VodSummary): string {
    const state = vod.state === 'ready' ? undefined : t(`pages.captures.vod.state.${vod.state}`)
    // The count is passed twice: once to be written in the text, once to choose the plural form.
    const counted = (what: string, count: number) => t(`pages.captures.vod.${what}`, { count }, count)
    const counts = [counted('timeline.count', vod.momentCount), counted('markers', vod.markerCount)].join(SEPARATOR)
    // One piece of news only: a state other than ready comes before a running scan, and that
    // before the counts.
    const news = state ?? scanLabel(vod) ?? counts
    return [t('pages.captures.sections.vod'), news].join(SEPARATOR)
  }

  function facts(item: LibraryItem, entry: CloudEntry | undefined): string[] {
    if (entry?.reportable) {
      return [
        entry.sharedBy
          ? t('pages.content.cloud.sharedBy', { name: entry.sharedBy })
          : t('pages.content.cloud.sharedByUnknown'),
      ]
    }
    if (isVod(item)) return [vodLabel(item.vod)]
    // A name of nothing but spaces is trimmed to an empty one and falls through to game and date.
    const experience = isClip(item) && item.ugc?.name?.trim()
    if (experience) return [t('common.ugc.label', { name: experience })]
    // Without a game the date moves up to be the first fact.
    return [item.game, dateLabel(item)].filter((fact) => !!fact)
  }

  return (item: LibraryItem, entry: CloudEntry | undefined) => ({
    facts: facts(item, entry),
    state:
      isClip(item) && !isVod(item) && entry ? t(`pages.content.library.${entry.posted ? 'posted' : 'notPosted'}`) : '',
  })
}
