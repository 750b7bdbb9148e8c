/*
 * Splits items into today, this week and calendar months, and words the title and subtitle of such
 * groups. The grouping is one pass that keeps the order of the input, so callers sort beforehand
 * if they want the groups sorted. The labels take a finished group and also know the kinds
 * "pinned" and "all", which the grouping here doesn't produce. Months follow the device's local
 * time zone.
 */
import { useI18n } from 'vue-i18n'
import { midnight } from '../../../core/time/relative-time.ts'

export interface RecencyGroup<Item> {
  key: string
  kind: 'today' | 'thisWeek' | 'month' | 'pinned' | 'all'
  /** The first day, with kind "month". */
  month?: Date
  items: Item[]
}

export type GroupedKind = 'clips' | 'snips' | 'renders' | 'vods'

/**
 * Months count from zero, so May 2026 gives "month-2026-4"; the year keeps the Mays of different
 * years apart.
 */
const monthKey = (date: Date) => `month-${date.getFullYear()}-${date.getMonth()}`
const monthGroup = (date: Date) =>
  ({ key: monthKey(date), kind: 'month', month: new Date(date.getFullYear(), date.getMonth()) }) as const

/** Groups items by age, in the order in which the first item of each comes. Invalid times count as very old. */
export function groupByRecency<Item>(
  items: Iterable<Item>,
  timeOf: (item: Item) => number,
  now = new Date(),
): RecencyGroup<Item>[] {
  const [today, thisWeek] = [midnight(now).getTime(), midnight(now, 6).getTime()]
  const groups = new Map<string, RecencyGroup<Item>>()
  for (const item of items) {
    const time = timeOf(item)
    // Times in the future count as today. NaN fails both comparisons and so goes on to a month.
    const recent = time >= today ? 'today' : time >= thisWeek ? 'thisWeek' : undefined
    // NaN becomes 0, so that the key is that of a real month, the one in which the epoch falls.
    const date = new Date(time || 0)
    const key = recent ?? monthKey(date)
    let group = groups.get(key)
    if (!group) {
      group = { ...(recent ? { key: recent, kind: recent } : monthGroup(date)), items: [] }
      groups.set(key, group)
    }
    group.items.push(item)
  }
  return [...groups.values()]
}

/** The key that all items share, if they do. */
export function sharedKeyOf<Item>(items: readonly Item[], keyOf: (item: Item) => string): string | undefined {
  const key = items[0] && keyOf(items[0])
  // An empty list or an empty first key gives undefined, so items without a game don't make a
  // session.
  return key && items.every((item) => keyOf(item) === key) ? key : undefined
}

export function useMonthGroupLabels() {
  const { t, locale } = useI18n()

  function monthName(month: Date) {
    const isThisYear = month.getFullYear() === new Date().getFullYear()
    const options: Intl.DateTimeFormatOptions = { month: 'long', ...(!isThisYear && { year: 'numeric' }) }
    return new Intl.DateTimeFormat(locale.value, options).format(month)
  }

  return {
    title<Item>({ kind, month }: RecencyGroup<Item>): string {
      if (kind === 'month') return month ? monthName(month) : ''
      if (kind === 'pinned') return t('pages.content.library.chips.pinned')
      return kind === 'all' ? '' : t(`pages.content.library.groups.${kind}`)
    },
    /** "4 clips"; a day with one game is a session. */
    subtitle<Item>({ kind, items }: RecencyGroup<Item>, counted: GroupedKind, gameOf: (item: Item) => string): string {
      const count = items.length
      if (count === 0) return ''
      const game = kind === 'today' && counted === 'clips' ? sharedKeyOf(items, gameOf) : undefined
      return game
        ? t('pages.content.library.session', { game, count }, count)
        : t(`pages.content.library.groupCount.${counted}`, { count }, count)
    },
  }
}
