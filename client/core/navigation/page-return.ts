export interface Snapshot {
  readonly userId: string | undefined
  readonly view: string
  /** Posts that the player hid or deleted: what was listed may still name them. */
  removed?: ReadonlySet<string>
  /** What the player changed in posts meanwhile, by their ids. */
  changed?: ReadonlyMap<string, object>
}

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
}

/** In a window of another width, each entry is elsewhere: the opened one then comes to the middle. */
function findAgain({ scrolledTo, windowWidth, pageHeight, entry }: Place): number {
  if (windowWidth === window.innerWidth) return scrolledTo
  const place = scrolledTo * (document.body.scrollHeight / pageHeight)
  const tops = [...document.querySelectorAll('main a')]
    .filter((link) => link.getAttribute('href') === entry)
    .map((link) => link.getBoundingClientRect())
    .map(({ top, height }) => Math.max(0, window.scrollY + top - (window.innerHeight - height) / 2))
  // Several entries can lead to the same page.
  return tops.toSorted((a, b) => Math.abs(a - place) - Math.abs(b - place))[0] ?? place
}

/** Keeps what a page was showing when the player left it for one of its items, so that it comes back as it was left. */
export function createPageReturn<Kept extends Snapshot = Snapshot>() {
  let stashed: (Kept & Place & { position: unknown }) | undefined
  /** Where the player was on the page that came back. */
  let place: Place | undefined

  pages.push({
    notePostGone(postId, isGone) {
      if (!stashed) return
      const removed = new Set(stashed.removed)
      if (isGone) removed.add(postId)
      else removed.delete(postId)
      stashed.removed = removed
    },
    notePostChange(postId, fields) {
      if (stashed)
        stashed.changed = new Map(stashed.changed).set(postId, { ...stashed.changed?.get(postId), ...fields })
    },
  })

  return {
    /** `next` is the page for which the player leaves. */
    stash(snapshot: Kept, next: { readonly fullPath: string }) {
      stashed = {
        ...snapshot,
        position: shownPosition ?? historyState()['position'],
        // While a sheet is open, the page is fixed in its place and `window.scrollY` is 0.
        scrolledTo: -document.body.getBoundingClientRect().top,
        windowWidth: window.innerWidth,
        pageHeight: document.body.scrollHeight,
        entry: next.fullPath,
      }
    },

    /** Hands the snapshot back, once, when this is the same place, user and view. */
    take(userId: string | undefined, view: string): Kept | undefined {
      const snapshot = stashed
      stashed = undefined
      // Without `forward`, the player has come here by a link, not by going back.
      const { forward, position } = historyState()
      const isReturning =
        Boolean(forward) && snapshot?.position === position && snapshot?.userId === userId && snapshot?.view === view
      place = isReturning ? snapshot : undefined
      return isReturning ? snapshot : undefined
    },

    restoredScroll: () => place && { left: 0, top: findAgain(place) },

    clear() {
      place = undefined
    },

    /** While the page is away. */
    kept: (): Kept | undefined => stashed,
    forget() {
      stashed = undefined
    },
  }
}

/** Takes a post that the player hides or deletes out of all pages that they may come back to. */
export const notePostGone = (postId: string, isGone: boolean) =>
  pages.forEach((page) => page.notePostGone(postId, isGone))

/** Brings a change of a post to all pages that the player may come back to. */
export const notePostChange = (postId: string, fields: object) =>
  pages.forEach((page) => page.notePostChange(postId, fields))
