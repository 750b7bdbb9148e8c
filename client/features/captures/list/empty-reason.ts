/*
 * Chooses the mascot, texts and buttons for a tab that shows no items. Causes that apply to every
 * tab are checked first: a failure, then the source, then other filters. Only after these does the
 * tab itself decide, and the first match wins. The result holds translation keys and names of
 * actions, which the caller has to translate and carry out.
 */
import type { MascotName } from '../../../widgets/PixelCharacter.vue'
import type { MediaTab } from './use-library-view.ts'

export type EmptyAction =
  | 'retry'
  | 'showAllSources'
  | 'clearFilters'
  | 'openFolder'
  | 'openSettings'
  | 'importExisting'
  | 'locateFolder'
  | 'streamSettings'
  | 'makeTemplate'
  | 'pickClip'

export interface EmptyFacts {
  tab: MediaTab
  /** Something couldn't be loaded, so the tab may not really be empty. */
  hasFailed: boolean
  /** Items exist, but none from the chosen source. */
  isHiddenBySource: boolean
  /** Items exist, but filters hide them. */
  isFiltered: boolean
  clipHotkey: string
  screenshotHotkey: string
  isClippingOn: boolean
  isSupported: boolean
  /**
   * Decides whether empty clips offer to import existing files or to locate a folder.
   */
  hasDeclinedImport: boolean
  hasStreamSettings: boolean
}

export interface EmptyReason {
  mascot: MascotName
  title: string
  body?: string
  /**
   * Set only for snips and for clips where clipping is supported.
   */
  hotkey?: string
  actions: readonly { key: EmptyAction; text: string }[]
}

/**
 * For example, 'clips.title' becomes 'pages.captures.empty.clips.title'.
 */
const empty = (name: string) => `pages.captures.empty.${name}`

function noClips({ isSupported, isClippingOn, clipHotkey, hasDeclinedImport }: EmptyFacts): EmptyReason {
  // No button is offered here, because neither settings nor a folder would change this.
  if (!isSupported) return { mascot: 'zell', title: empty('clips.unsupported'), actions: [] }
  const settings = { key: 'openSettings', text: empty('clips.openSettings') } as const
  const source = hasDeclinedImport
    ? ({ key: 'importExisting', text: empty('clips.importExisting') } as const)
    : ({ key: 'locateFolder', text: empty('clips.locate') } as const)
  return {
    mascot: 'zell',
    title: empty('clips.title'),
    body: empty(isClippingOn ? 'clips.body' : 'clips.clippingOff'),
    hotkey: clipHotkey,
    actions: isClippingOn ? [source] : [settings, source],
  }
}

export function emptyReason(facts: EmptyFacts): EmptyReason {
  const { tab, hasFailed, isHiddenBySource, isFiltered, screenshotHotkey: hotkey } = facts
  // Must stay first: after a failure, an empty list doesn't prove that there are no items.
  if (hasFailed) {
    return {
      mascot: 'pardo',
      title: 'pages.captures.loadFailed.title',
      body: 'pages.captures.loadFailed.body',
      actions: [{ key: 'retry', text: 'labels.retry' }],
    }
  }
  // If a source and other filters both hide items, the source is dealt with first, and its button
  // only shows all sources.
  if (isHiddenBySource) {
    return {
      mascot: 'zell',
      title: 'pages.captures.sourceFilter.emptyTitle',
      body: 'pages.captures.sourceFilter.emptyBody',
      actions: [{ key: 'showAllSources', text: 'pages.captures.sourceFilter.showAll' }],
    }
  }
  if (isFiltered) {
    return {
      mascot: 'zell',
      title: 'pages.captures.search.noResultsTitle',
      body: 'pages.captures.search.noResultsBody',
      actions: [{ key: 'clearFilters', text: 'pages.captures.search.clearFilters' }],
    }
  }
  if (tab === 'snips') {
    const openFolder = { key: 'openFolder', text: empty('snips.openFolder') } as const
    return { mascot: 'zell', title: empty('snips.title'), body: empty('snips.body'), hotkey, actions: [openFolder] }
  }
  if (tab === 'renders') {
    const makeTemplate = { key: 'makeTemplate', text: empty('renders.makePack') } as const
    const pickClip = { key: 'pickClip', text: empty('renders.pickClip') } as const
    const actions = [makeTemplate, pickClip]
    return { mascot: 'zell', title: empty('renders.title'), body: empty('renders.body'), actions }
  }
  if (tab === 'vods') {
    const settings = { key: 'streamSettings', text: empty('vods.setup') } as const
    // Without stream settings there is nothing to open, so the text stands without a button.
    const actions = facts.hasStreamSettings ? [settings] : []
    return { mascot: 'zell', title: empty('vods.title'), body: empty('vods.body'), actions }
  }
  // Reached for clips and for any tab that isn't named above.
  return noClips(facts)
}
