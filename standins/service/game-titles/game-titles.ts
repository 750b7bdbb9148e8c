/*
 * Groups shop entries, called listings, under titles that each stand for one game. Listings
 * without a title get one of their own from assign, which marks doubtful names for review and then
 * joins those that match. Because rekey only takes listings out of their titles, assign has to run
 * afterwards to give them new ones. Decisions by staff set isSettled, which keeps a title from
 * being joined or split up automatically.
 */
import { randomUUID } from 'node:crypto'
import { nameKeyOf } from '../../../shared/game-title.ts'
import type { Store } from '../data/store.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { GameTitle, ReviewReason, TitleListing } from './records.ts'
import { sampleListings, sampleTitles } from './samples.ts'

/**
 * Measured on the key made from the name, not on the name itself. A key of exactly three
 * characters still counts as short.
 */
const SHORT_NAME = 3

export type GameTitles = ReturnType<typeof createGameTitles>

/** Decides which entries of different shops are the same game. */
export function createGameTitles({ store }: { store: Store }) {
  const titles = store.table<GameTitle>('game-titles', ({ titleId }) => titleId, sampleTitles)
  const listings = store.table<TitleListing>(
    'game-title-listings',
    ({ externalGameId }) => externalGameId,
    sampleListings,
  )

  const listingsOf = ({ titleId }: GameTitle) => listings.filter((listing) => listing.titleId === titleId)
  const sameNamed = ({ titleId, canonicalName }: GameTitle) =>
    titles.filter((other) => other.titleId !== titleId && nameKeyOf(other.canonicalName) === nameKeyOf(canonicalName))

  function titleWith(titleId: string) {
    const title = titles.get(titleId)
    if (!title) throw notFound('title')
    return title
  }

  // The title copies its details from the listing, then the listing is pointed at it. A title that
  // the listing had before is left as it is, so split has to clean up after this call.
  function addTitleFor({ externalGameId, name, releaseYear, developer }: TitleListing, isSettled: boolean) {
    const title = titles.put({
      titleId: randomUUID(),
      canonicalName: name,
      releaseYear,
      developer,
      reviewReason: null,
      isSettled,
    })
    listings.change(externalGameId, { titleId: title.titleId })
    return title
  }

  // The listings are moved before the source is removed, so none of them points at a title that is
  // gone.
  function move(source: GameTitle, target: GameTitle) {
    for (const { externalGameId } of listingsOf(source)) listings.change(externalGameId, { titleId: target.titleId })
    titles.remove(({ titleId }) => titleId === source.titleId)
  }

  // The order sets which reason is given: a short name is reported even if other titles share it.
  // For a shared name, a known developer gives AMBIGUOUS_MATCH and a missing one
  // INSUFFICIENT_EVIDENCE.
  function reasonToReview(title: GameTitle): ReviewReason | null {
    if (nameKeyOf(title.canonicalName).length <= SHORT_NAME) return 'NAME_TOO_SHORT'
    if (sameNamed(title).length === 0) return null
    return title.developer ? 'AMBIGUOUS_MATCH' : 'INSUFFICIENT_EVIDENCE'
  }

  /** Joins titles with the same name and developer, except those that staff have decided about. */
  function consolidate() {
    let joined = 0
    // Only titles with a reason for review are moved, but the twin that takes them in may have
    // none. Each round removes just its own title, so the later ids in this list can still be
    // found.
    for (const { titleId } of titles.filter(({ isSettled, reviewReason }) => !isSettled && reviewReason !== null)) {
      const title = titleWith(titleId)
      const twin = sameNamed(title).find((other) => !other.isSettled && other.developer === title.developer)
      // Two titles without a developer would compare as equal, but that doesn't show they are the
      // same game.
      if (!twin || !title.developer) continue
      move(title, twin)
      joined += 1
    }
    return joined
  }

  return {
    toReview: (search: string, reason: string | null) =>
      titles
        .filter(({ reviewReason }) => reviewReason !== null && (!reason || reviewReason === reason))
        .filter(({ canonicalName }) => nameKeyOf(canonicalName).includes(nameKeyOf(search)))
        .toSorted((a, b) => a.canonicalName.localeCompare(b.canonicalName)),
    search(text: string) {
      const key = nameKeyOf(text)
      // Every string includes the empty one, so an empty key would match all titles.
      if (!key) return []
      const found = titles.filter(({ canonicalName }) => nameKeyOf(canonicalName).includes(key))
      // The shortest names come first, as they have the least besides the searched text.
      return found.toSorted((a, b) => a.canonicalName.length - b.canonicalName.length)
    },
    sameNamed,
    listingsOf,

    confirm(titleId: string) {
      titles.change(titleWith(titleId).titleId, { reviewReason: null, isSettled: true })
    },
    split(externalGameId: string) {
      const listing = listings.get(externalGameId)
      const title = titles.get(listing?.titleId ?? '')
      if (!listing || !title) throw notFound('listing')
      // The new title is settled, so consolidate doesn't join it with the old one again.
      addTitleFor(listing, true)
      // Counted after the listing has moved: splitting off a title's only listing leaves it empty,
      // and it is removed.
      if (listingsOf(title).length === 0) titles.remove(({ titleId }) => titleId === title.titleId)
    },
    merge(sourceId: string, targetId: string) {
      if (sourceId === targetId) throw new Refusal(409, 'SAME_TITLE', 'A title cannot be merged into itself')
      // Both titles are looked up before anything changes, so an unknown id leaves the data as it
      // was.
      const [source, target] = [titleWith(sourceId), titleWith(targetId)]
      move(source, target)
      titles.change(targetId, { reviewReason: null, isSettled: true })
    },

    consolidate,
    /** Gives a title to each entry without one. */
    assign() {
      const waiting = listings.filter(({ titleId }) => titleId === null)
      for (const listing of waiting) {
        const title = addTitleFor(listing, false)
        // Titles are added one by one, and each is compared with those already there. If two new
        // listings share a long enough name that no other title has, the first gets no reason and
        // the second gets one. With the same developer, consolidate then moves the second into the
        // first.
        titles.change(title.titleId, { reviewReason: reasonToReview(title) })
      }
      return { assigned: waiting.length, joined: consolidate() }
    },
    /** Removes entries from their title if their names differ. */
    rekey() {
      // Settled titles are passed over, because staff may have joined listings with different
      // names on purpose.
      const strays = titles
        .filter(({ isSettled }) => !isSettled)
        .flatMap((title) => listingsOf(title).filter(({ name }) => nameKeyOf(name) !== nameKeyOf(title.canonicalName)))
      for (const { externalGameId } of strays) listings.change(externalGameId, { titleId: null })
      // Collected after the strays have lost their titles, so a title that had only strays is
      // missing from the set and is removed.
      const kept = new Set(listings.all().map(({ titleId }) => titleId))
      return { strays: strays.length, emptied: titles.remove(({ titleId }) => !kept.has(titleId)) }
    },
  }
}
