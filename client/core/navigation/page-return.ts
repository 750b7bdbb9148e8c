export interface Snapshot {
  readonly userId: string | undefined
  readonly view: string
  /** Posts that the player hid or deleted: what was listed may still name them. */
  removed?: ReadonlySet<string>
  /** What the player changed in posts meanwhile, by their ids. */
  changed?: ReadonlyMap<string, object>
}

/** How many places each kind of page keeps. */
const MOST_AWAY = 4

interface AwayPage {
  notePostGone(postId: string, isGone: boolean): void
  notePostChange(postId: string, fields: object): void
}
const pages: AwayPage[] = []

const historyState = (): Readonly<Record<string, unknown>> => history.state ?? {}

/**
 * The shown page's place in the history. While a player goes back or forward from it, the browser is already elsewhere.
 */
let shownPosition: unknown
export function notePageShown() {
  shownPosition = historyState()['position']
}

interface Place {
  /** What the page was scrolled to, in a window of this width. */
  readonly scrolledTo: number
  readonly windowWidth: number
  /** The height of the whole page. */
  readonly pageHeight: number
  /** The address of the entry that the player opened. */
  readonly entry: string
  readonly middleRow: MiddleRow | undefined
}

/** The row of a long list that was in the middle of the window. Of such a list, only rows near the window are drawn. */
interface MiddleRow {
  readonly name: string
  /** How much of it was above the middle, from 0 to 1. */
  readonly above: number
}

const rows = () => [...document.querySelectorAll<HTMLElement>('[data-row]')]

/**
 * The rows' heights in pixels, by their names. Rows that aren't drawn yet get the same room when the list comes back.
 */
export const rowHeights = (): ReadonlyMap<string, number> =>
  new Map(rows().map((row) => [row.dataset['row'] ?? '', row.getBoundingClientRect().height]))

function findMiddleRow(): MiddleRow | undefined {
  const middle = window.innerHeight / 2
  for (const row of rows()) {
    const { top, bottom, height } = row.getBoundingClientRect()
    if (top <= middle && middle < bottom) return { name: row.dataset['row'] ?? '', above: (middle - top) / height }
  }
  return undefined
}

/** In a window of another width, each entry is elsewhere: the row in the middle, or the opened entry, comes there again. */
function findAgain({ scrolledTo, windowWidth, pageHeight, entry, middleRow }: Place): number {
  if (windowWidth === window.innerWidth) return scrolledTo
  const row = rows().find(({ dataset }) => dataset['row'] === middleRow?.name)
  if (middleRow && row) {
    const { top, height } = row.getBoundingClientRect()
    return Math.max(0, window.scrollY + top + height * middleRow.above - window.innerHeight / 2)
  }
  const roughly = scrolledTo * (document.body.scrollHeight / pageHeight)
  const tops = [...document.querySelectorAll('main a')]
    .filter((link) => link.getAttribute('href') === entry)
    .map((link) => link.getBoundingClientRect())
    .map(({ top, height }) => Math.max(0, window.scrollY + top - (window.innerHeight - height) / 2))
  // Several entries can lead to the same page.
  return tops.toSorted((a, b) => Math.abs(a - roughly) - Math.abs(b - roughly))[0] ?? roughly
}

/** Keeps what a page was showing when the player left it for one of its items, so that it comes back as it was left. */
export function createPageReturn<Kept extends Snapshot = Snapshot>() {
  type Stashed = Kept & { readonly position: unknown; readonly place: Place }
  /** One for each place in the history, the newest last: a page can lead to another of its kind. */
  let away: readonly Stashed[] = []
  /** Where the player was on the page that came back. */
  let place: Place | undefined

  pages.push({
    notePostGone(postId, isGone) {
      for (const stashed of away) {
        const removed = new Set(stashed.removed)
        if (isGone) removed.add(postId)
        else removed.delete(postId)
        stashed.removed = removed
      }
    },
    notePostChange(postId, fields) {
      for (const stashed of away)
        stashed.changed = new Map(stashed.changed).set(postId, { ...stashed.changed?.get(postId), ...fields })
    },
  })

  return {
    /** `next` is the page for which the player leaves. */
    stash(snapshot: Kept, next: { readonly fullPath: string }) {
      const position = shownPosition ?? historyState()['position']
      const stashed = {
        ...snapshot,
        position,
        place: {
          // While a sheet is open, the page is fixed in its place and `window.scrollY` is 0.
          scrolledTo: -document.body.getBoundingClientRect().top,
          windowWidth: window.innerWidth,
          pageHeight: document.body.scrollHeight,
          entry: next.fullPath,
          middleRow: findMiddleRow(),
        },
      }
      away = [...away.filter((each) => each.position !== position), stashed].slice(-MOST_AWAY)
    },

    /** Hands the snapshot back, once, when this is the same place, user and view. */
    take(userId: string | undefined, view: string): Kept | undefined {
      // Without `forward`, the player has come here by a link, not by going back.
      const { forward, position } = historyState()
      const snapshot = away.find((each) => each.position === position)
      away = away.filter((each) => each !== snapshot)
      const isReturning = Boolean(forward) && snapshot?.userId === userId && snapshot?.view === view
      place = isReturning ? snapshot.place : undefined
      return isReturning ? snapshot : undefined
    },

    restoredScroll: () => place && { left: 0, top: findAgain(place) },

    clear() {
      place = undefined
    },

    /** While the pages are away. */
    kept: (): readonly Kept[] => away,
    forget(isOutdated: (kept: Kept) => boolean) {
      away = away.filter((each) => !isOutdated(each))
    },
  }
}

/** Takes a post that the player hides or deletes out of all pages that they may come back to. */
export const notePostGone = (postId: string, isGone: boolean) =>
  pages.forEach((page) => page.notePostGone(postId, isGone))

/** Brings a change of a post to all pages that the player may come back to. */
export const notePostChange = (postId: string, fields: object) =>
  pages.forEach((page) => page.notePostChange(postId, fields))
