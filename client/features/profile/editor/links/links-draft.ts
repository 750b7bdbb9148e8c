/*
 * Holds a profile's links and headers while they are edited, as two lists: the saved rows as last
 * known from the service, and the working rows that the owner changes. `begin` fills both from a
 * profile, edits replace the working list, and the number of changes comes from comparing the two.
 * `save` checks the working rows and hands both lists to `saveLinks`, while `follow` merges a
 * newer record into them. After `begin` or `discard`, `working` and `saved` are the same object,
 * so rows must be replaced and never changed in place.
 */
import { defineStore, storeToRefs } from 'pinia'
import { computed, ref, shallowReactive } from 'vue'
import type { Profile } from '../../../../domain/profiles/profile.ts'
import { useProfileEditorStore } from '../editor-session.ts'
import { InvalidDraft } from '../profile-draft.ts'
import {
  featuredIn,
  findProblems,
  groupsOf,
  hasChanged,
  type HeaderRow,
  imageOf,
  type LinkRow,
  type LinkRows,
  MAX_HEADER_NAME,
  MAX_LINK_HEADERS,
  MAX_MANUAL_LINKS,
  newLinkRow,
  orderOf,
  type RowProblem,
  toHeaderRow,
  toLinkRow,
  toProfileLink,
} from './link-rows.ts'
import { type LinkLists, saveLinks } from './save-links.ts'

const NOTHING: LinkRows = { headers: [], links: [] }

/**
 * Headers are sorted by position on a copy, so the profile's own array stays as it is. Links keep
 * the order of the record, and missing lists become empty ones.
 */
const rowsOf = ({ links = [], linkHeaders }: Profile): LinkRows => ({
  headers: (linkHeaders ?? []).toSorted((a, b) => a.position - b.position).map(toHeaderRow),
  links: links.map(toLinkRow),
})

/**
 * A staged upload owns an object URL, which keeps its blob in memory until it is revoked. Call
 * this whenever such an image is dropped or replaced. Rows without an upload are left alone.
 */
function release(row: LinkRow | undefined) {
  if (row?.image?.kind === 'upload') URL.revokeObjectURL(row.image.url)
}

/**
 * Updates the rows that the owner hasn't changed, and removes those that were deleted elsewhere. Keeps the owner's
 * order.
 */
function followRows<Row extends HeaderRow | LinkRow>(
  working: readonly Row[],
  saved: readonly Row[],
  now: readonly Row[],
  isChanged: (row: Row, old: Row) => boolean,
): readonly Row[] {
  return working.flatMap((row) => {
    const old = saved.find(({ id }) => id === row.id)
    // A row without a saved counterpart is new here and stays. A changed row stays too, even if it
    // was deleted elsewhere: the next save finds no saved row for it and creates it again.
    if (!old || isChanged(row, old)) return [row]
    const next = now.find(({ id }) => id === row.id)
    if (!next) return []
    // A link whose content is unchanged may still have been dragged or pinned here, so these two
    // values come from the working row.
    return 'featured' in row ? [{ ...next, headerId: row.headerId, featured: row.featured }] : [next]
  })
}

/** The links of a profile while they are being edited. */
export const useLinksDraft = defineStore('profile-links-draft', () => {
  const userId = ref<string>()
  // Only assigning `working` or `saved` is noticed, not a change inside a row. `saveLinks` assigns
  // to this same object, so the computed values follow each answer during a save.
  const lists = shallowReactive<LinkLists>({ working: NOTHING, saved: NOTHING })
  const { editingLinkId } = storeToRefs(useProfileEditorStore())
  const errors = ref<ReadonlyMap<string, RowProblem>>(new Map())

  const manualCount = computed(() => lists.working.links.filter(({ source }) => source === 'MANUAL').length)
  const atLinkCap = computed(() => manualCount.value >= MAX_MANUAL_LINKS)
  const atHeaderCap = computed(() => lists.working.headers.length >= MAX_LINK_HEADERS)

  const setLinks = (links: readonly LinkRow[]) => (lists.working = { ...lists.working, links })
  const findLink = (id: string) => lists.working.links.find((link) => link.id === id)

  function forgetProblem(id: string) {
    errors.value = new Map([...errors.value].filter(([row]) => row !== id))
  }

  function discard() {
    // The uploads are found through the working rows, so their URLs must be released before the
    // rows are replaced.
    lists.working.links.forEach(release)
    lists.working = lists.saved
    editingLinkId.value = undefined
    errors.value = new Map()
  }

  function updateLink(id: string, changes: Partial<LinkRow>) {
    const row = findLink(id)
    if (!row) return
    // Choosing another icon mode drops a staged upload, for example `{ iconMode: 'ICON' }` on a
    // row with a new picture. If the changes name `image` themselves, even as `undefined`, that
    // value decides instead, and the old upload is released if it differs.
    const dropsImage =
      row.image?.kind === 'upload' && changes.iconMode && changes.iconMode !== 'IMAGE' && !('image' in changes)
    if (dropsImage || ('image' in changes && changes.image !== row.image)) release(row)
    const next = { ...row, ...changes, ...(dropsImage && { image: undefined }) }
    setLinks(lists.working.links.map((each) => (each === row ? next : each)))
    forgetProblem(id)
  }

  // Counts each removed, added or edited row, but all moves together as one, and a changed pin as
  // one. Two removed links and a drag within a group give 2 + 0 + 0 + 1 + 0 = 3.
  const changes = computed(() => {
    const { working, saved } = lists
    const savedHeaders = new Map(saved.headers.map((header) => [header.id, header]))
    const savedLinks = new Map(saved.links.map((link) => [link.id, link]))
    const here = new Set([...working.headers, ...working.links].map(({ id }) => id))
    const gone = [...savedHeaders.keys(), ...savedLinks.keys()].filter((id) => !here.has(id)).length
    const changedHeaders = working.headers.filter(({ id, name }) => savedHeaders.get(id)?.name !== name).length
    const changedLinks = working.links.filter((row) => {
      const known = savedLinks.get(row.id)
      return !known || row.image !== undefined || hasChanged(row, known)
    }).length
    // The order is compared for rows in both lists only, so that adding or removing a row isn't
    // counted as a move as well.
    const isInBoth = (id: string) => here.has(id) && (savedHeaders.has(id) || savedLinks.has(id))
    const isMoved = orderOf(working, isInBoth) !== orderOf(saved, isInBoth)
    const isRepinned = featuredIn(working) !== featuredIn(saved)
    return gone + changedHeaders + changedLinks + Number(isMoved) + Number(isRepinned)
  })

  return {
    headers: computed(() => lists.working.headers),
    links: computed(() => lists.working.links),
    groups: computed(() => groupsOf(lists.working)),
    editingLinkId,
    errors,
    manualCount,
    atLinkCap,
    atHeaderCap,

    begin(profile: Profile) {
      userId.value = profile.userId
      lists.saved = rowsOf(profile)
      discard()
    },
    discard,
    changeCount: () => changes.value,
    preview(profile: Profile): Profile {
      if (changes.value === 0) return profile
      return {
        ...profile,
        linkHeaders: lists.working.headers.map(({ id, name, holdsAccounts }, position) => ({
          linkHeaderId: id,
          name,
          position,
          holdsAccounts,
        })),
        links: groupsOf(lists.working).flatMap(({ links }) =>
          links.map((row) => ({ ...toProfileLink(row), imageUrl: imageOf(row) })),
        ),
      }
    },
    // An upload's blob and object URL can't outlive the page in stored form, so uploads are left
    // out. The wish to remove an image is kept.
    written: (): LinkRows => ({
      ...lists.working,
      links: lists.working.links.map(({ image, ...row }) => (image?.kind === 'remove' ? { ...row, image } : row)),
    }),
    resume: (written: LinkRows) => void (lists.working = written),
    async save() {
      if (!userId.value) return
      // This runs before the first request, so invalid rows change nothing on the service.
      errors.value = findProblems(lists.working)
      if (errors.value.size > 0) {
        // If the open link has no problem, the first link with one is opened. When only headers
        // have problems, no link stays open.
        if (!errors.value.has(editingLinkId.value ?? ''))
          editingLinkId.value = lists.working.links.find(({ id }) => errors.value.has(id))?.id
        throw new InvalidDraft('invalid links')
      }
      // The service may give a new link another id, and the open link must stay open under it.
      await saveLinks(userId.value, lists, (oldId, id) => {
        if (editingLinkId.value === oldId) editingLinkId.value = id
      })
    },
    /**
     * While new links or headers are still being created, unknown ones in the record are ignored: they may be the same
     * ones. A repeated save gets them from the service.
     */
    follow(profile: Profile) {
      // A record without links says nothing about them, so the draft stays as it is.
      if (!profile.links) return
      const now = rowsOf(profile)
      const { saved, working } = lists
      const known = new Set([...saved.headers, ...saved.links].map(({ id }) => id))
      const isWhole = ![...working.headers, ...working.links].some(({ isNew }) => isNew)
      // With `a` saved and a new link still unconfirmed, an unknown manual link `b` in the record
      // is skipped, and stays out of `saved` too. Links from integrations are accepted at once.
      const newLinks = now.links.filter(({ id, source }) => !known.has(id) && (isWhole || source === 'INTEGRATION'))
      // A header is also accepted early if an accepted link belongs to it, as that link would
      // otherwise refer to a header that isn't listed.
      const newHeaders = now.headers.filter(
        ({ id, holdsAccounts }) =>
          !known.has(id) && (isWhole || holdsAccounts || newLinks.some(({ headerId }) => headerId === id)),
      )
      const isHere = new Set([...known, ...[...newHeaders, ...newLinks].map(({ id }) => id)])
      // This must be read before `saved` is replaced, or differences that come from the record
      // would count as the owner's.
      const hadChanges = changes.value > 0
      lists.saved = {
        headers: now.headers.filter(({ id }) => isHere.has(id)),
        links: now.links.filter(({ id }) => isHere.has(id)),
      }
      // A staged image counts as a change, so no upload can get lost here.
      if (!hadChanges) return void (lists.working = lists.saved)
      const headers = followRows(working.headers, saved.headers, now.headers, (row, old) => row.name !== old.name)
      const links = followRows(working.links, saved.links, now.links, (row, old) => !!row.image || hasChanged(row, old))
      lists.working = { headers: [...headers, ...newHeaders], links: [...links, ...newLinks] }
    },

    addHeader(name: string) {
      if (atHeaderCap.value) return
      // The random id identifies the header until `saveHeaders` replaces it by the one in the
      // service's answer, in the header's links too.
      const header = {
        id: crypto.randomUUID(),
        isNew: true,
        name: name.trim().slice(0, MAX_HEADER_NAME),
        holdsAccounts: false,
      }
      lists.working = { ...lists.working, headers: [...lists.working.headers, header] }
    },
    renameHeader(id: string, name: string) {
      // The name is cut to its maximum length but not trimmed here. `saveHeaders` trims what it
      // sends.
      const headers = lists.working.headers.map((header) =>
        header.id === id ? { ...header, name: name.slice(0, MAX_HEADER_NAME) } : header,
      )
      lists.working = { ...lists.working, headers }
      forgetProblem(id)
    },
    /** Its links are kept, without a header. */
    removeHeader(id: string) {
      // Both lists change in one assignment, so the computed groups never see a link whose header
      // was just removed.
      lists.working = {
        headers: lists.working.headers.filter((header) => header.id !== id),
        links: lists.working.links.map((link) => (link.headerId === id ? { ...link, headerId: null } : link)),
      }
    },
    moveHeader(id: string, step: number) {
      const headers = [...lists.working.headers]
      const from = headers.findIndex((header) => header.id === id)
      const to = from + step
      if (from < 0 || to < 0 || to >= headers.length) return
      // The inner `splice` runs first, so the header is inserted into a list without it. Moving A
      // by 1 in A, B, C leaves B, C and inserts at index 1, which gives B, A, C.
      headers.splice(to, 0, ...headers.splice(from, 1))
      lists.working = { ...lists.working, headers }
    },
    addLink(headerId: string | null, type: 'LINK' | 'CODE') {
      // Only manual links count towards this cap, not those from integrations.
      if (atLinkCap.value) return
      const row = newLinkRow(headerId, type)
      setLinks([...lists.working.links, row])
      editingLinkId.value = row.id
    },
    updateLink,
    removeLink(id: string) {
      const row = findLink(id)
      // Unknown ids and links from integrations are ignored.
      if (row?.source !== 'MANUAL') return
      release(row)
      setLinks(lists.working.links.filter((each) => each !== row))
      if (editingLinkId.value === id) editingLinkId.value = undefined
    },
    /** Applies the order after a drag, group by group. */
    applyGroups(groups: readonly { headerId: string | null; linkIds: readonly string[] }[]) {
      const placed = groups.flatMap(({ headerId, linkIds }) =>
        linkIds.flatMap((id) => {
          const row = findLink(id)
          return row ? { ...row, headerId } : []
        }),
      )
      const known = new Set(placed.map(({ id }) => id))
      // Links that no group names keep their header and go to the end. With links a, b, c and a
      // single group of c, a, the order becomes c, a, b.
      setLinks([...placed, ...lists.working.links.filter(({ id }) => !known.has(id))])
    },
    /** Makes a link the featured one. Without an id, there is none. */
    pin(id?: string) {
      setLinks(lists.working.links.map((link) => ({ ...link, featured: link.id === id })))
    },
    stageImage(id: string, blob: Blob, fileName: string) {
      // The row owns the new URL from here on. It is revoked when the image is replaced or
      // discarded, or once `saveImages` has uploaded it.
      updateLink(id, { iconMode: 'IMAGE', image: { kind: 'upload', blob, fileName, url: URL.createObjectURL(blob) } })
    },
    removeImage(id: string) {
      // Only an image that the service already has needs a request to remove it. Otherwise `image`
      // is passed as `undefined`, which still makes `updateLink` release a staged upload.
      const image = findLink(id)?.imageUrl ? ({ kind: 'remove' } as const) : undefined
      updateLink(id, { iconMode: 'ICON', image })
    },
  }
})
