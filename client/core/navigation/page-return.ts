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

/** Keeps what a page was showing when the player left it for one of its items, so that it comes back as it was left. */
export function createPageReturn<Kept extends Snapshot = Snapshot>() {
  let stashed: (Kept & { position: unknown; scrolledTo: number }) | undefined
  /** Where the page that came back was scrolled to. */
  let place: number | undefined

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
    stash(snapshot: Kept) {
      // While a sheet is open, the page is fixed in its place and `window.scrollY` is 0.
      const scrolledTo = -document.body.getBoundingClientRect().top
      stashed = { ...snapshot, position: shownPosition ?? historyState()['position'], scrolledTo }
    },

    /** Hands the snapshot back, once, when this is the same place, user and view. */
    take(userId: string | undefined, view: string): Kept | undefined {
      const snapshot = stashed
      stashed = undefined
      // Without `forward`, the player has come here by a link, not by going back.
      const { forward, position } = historyState()
      const isReturning =
        Boolean(forward) && snapshot?.position === position && snapshot?.userId === userId && snapshot?.view === view
      place = isReturning ? snapshot.scrolledTo : undefined
      return isReturning ? snapshot : undefined
    },

    restoredScroll: () => (place === undefined ? undefined : { left: 0, top: place }),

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
