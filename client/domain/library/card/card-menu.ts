/*
 * Turns the facts of an item into the entries of its card's menu. The caller's `offers` decides
 * which actions appear, while the fixed groups decide their order. Groups are filtered, emptied
 * ones dropped, and the rest flattened into one list in which `startsGroup` marks the borders. The
 * facts about work under way change the label of an entry and disable it, but never take it away.
 * Nothing is kept between calls, so changed facts need a new call.
 */
import type { MenuEntry } from '../../../widgets/KestovaMenu.vue'
import { isClip, isOwnCapture, type LibraryItem } from '../../captures/items.ts'
import type { CardAction } from './card-abilities.ts'

interface MenuFacts {
  item: LibraryItem
  cloudClipId?: string | undefined
  /** A clip's file is being edited: until that is over, no other edit is begun. */
  locked?: boolean
  savingToCloud?: boolean
  removingFromCloud?: boolean
  downloading?: boolean
  copying?: boolean
}

/**
 * The key is the action itself, and so also the name of an event in `CardEvents`.
 */
type CardMenuEntry = MenuEntry & { readonly key: CardAction }

/** The actions of a card's menu, in groups: the file and its copies, what can be made of it, and its end. */
const groups: readonly (readonly CardAction[])[] = [
  ['upload', 'rename', 'download', 'save-to-cloud', 'remove-from-cloud'],
  ['share', 'captions', 'style', 'burn-facecam', 'mute', 'mic-volume', 'make-copy', 'report'],
  ['remove', 'delete'],
]

/**
 * Keyed by plain strings, so the compiler doesn't notice an action without an icon; `cardMenu`
 * gives it an empty one.
 */
const icons: Readonly<Record<string, string>> = {
  upload: 'tabler-send',
  rename: 'tabler-pencil',
  download: 'tabler-download',
  'save-to-cloud': 'tabler-cloud-upload',
  'remove-from-cloud': 'tabler-cloud-off',
  share: 'tabler-share-3',
  captions: 'tabler-subtitles',
  style: 'tabler-brush',
  'burn-facecam': 'tabler-camera',
  mute: 'tabler-volume-off',
  'mic-volume': 'tabler-microphone',
  'make-copy': 'tabler-copy',
  report: 'tabler-flag',
  remove: 'tabler-eye-off',
  delete: 'tabler-trash',
}

const own = (name: string) => `pages.captures.actions.${name}`

/** Names of actions whose text isn't simply their own, or that say what runs. */
function textKey(action: CardAction, facts: MenuFacts): string {
  const { item } = facts
  // Undefined for a screenshot, which then gets the plain texts and `reportSnip` in place of
  // `report`.
  const clip = isClip(item) ? item : undefined
  const texts: Partial<Record<CardAction, string>> = {
    download: own(facts.downloading ? 'downloading' : 'download'),
    'save-to-cloud': own(facts.savingToCloud ? 'savingToCloud' : 'saveToCloud'),
    'remove-from-cloud': own(facts.removingFromCloud ? 'removingFromCloud' : 'removeFromCloud'),
    'make-copy': own(facts.copying ? 'makingCopy' : 'makeCopy'),
    'burn-facecam': own('burnFacecam'),
    'mic-volume': own('micVolume'),
    mute: own(clip?.muted ? 'unmute' : 'mute'),
    captions: `pages.captionStudio.${clip?.captionCount ? 'entry' : 'entryAdd'}`,
    style: 'pages.captures.stylePacks.apply.entry',
    report: `pages.content.cloud.${clip ? 'report' : 'reportSnip'}`,
  }
  // An action without an entry above is its own key: `upload` becomes
  // "pages.captures.actions.upload".
  return texts[action] ?? own(action)
}

/**
 * Only these four actions have a flag for being under way. For others the lookup gives undefined,
 * which counts as not running.
 */
function isRunning(action: CardAction, facts: MenuFacts): boolean {
  const running: Partial<Record<CardAction, boolean | undefined>> = {
    download: facts.downloading,
    'save-to-cloud': facts.savingToCloud,
    'remove-from-cloud': facts.removingFromCloud,
    'make-copy': facts.copying,
  }
  return running[action] === true
}

/**
 * What waits while a clip's file is being edited. Actions not listed here, such as `share` or
 * `captions`, stay enabled.
 */
const LOCKABLE: ReadonlySet<CardAction> = new Set(['rename', 'mute', 'mic-volume', 'remove', 'delete'])
/** Clips of other programs are only marked as muted. */
const isLocked = (action: CardAction, { item, locked = false }: MenuFacts) =>
  locked && LOCKABLE.has(action) && (action !== 'mute' || isOwnCapture(item))

export function cardMenu(
  facts: MenuFacts,
  offers: (action: CardAction) => boolean,
  t: (key: string) => string,
): readonly CardMenuEntry[] {
  // Empty groups have to go before the groups are counted. If only `delete` is offered, its group
  // comes first and gets no dividing line above it.
  const offered = groups.map((group) => group.filter(offers)).filter((group) => group.length > 0)
  return offered.flatMap((group, groupIndex) =>
    group.map((action, index) => ({
      key: action,
      label: t(textKey(action, facts)),
      icon: icons[action] ?? '',
      disabled: isRunning(action, facts) || isLocked(action, facts),
      danger: action === 'delete',
      startsGroup: groupIndex > 0 && index === 0,
      ...(action === 'share' && !facts.cloudClipId && { title: t(own('shareNeedsCloud')) }),
    })),
  )
}
