/*
 * Brings the service's links and headers in line with the edited ones, one request after another.
 * Each step compares `working` with `saved`, sends what differs, and records the result in
 * `saved`, so that a repeated save skips what is already done. The caller shares the `LinkLists`
 * object and sees its fields being reassigned after the answers. When the service gives a link
 * another id, both lists take it over, and the caller is told through `onRenamed`.
 */
import { linksApi } from '../../../../domain/profiles/links/links-api.ts'
import type { ProfileLink } from '../../../../domain/profiles/links/profile-links.ts'
import {
  type HeaderRow,
  type LinkRow,
  type LinkRows,
  featuredIn,
  groupsOf,
  hasChanged,
  orderOf,
  toLinkBody,
  toLinkRow,
} from './link-rows.ts'

/**
 * The rows in the editor, and those on the service. Both are updated after each answer, so that a failed save can be
 * continued.
 */
export interface LinkLists {
  working: LinkRows
  saved: LinkRows
}

const idsIn = (rows: readonly { id: string }[]) => new Set(rows.map(({ id }) => id))

/**
 * Moves the header's links along to the new id, since they would otherwise refer to a header that
 * no longer exists.
 */
const replaceHeader = (rows: LinkRows, id: string, header: HeaderRow): LinkRows => ({
  headers: rows.headers.map((each) => (each.id === id ? header : each)),
  links: rows.links.map((link) => (link.headerId === id ? { ...link, headerId: header.id } : link)),
})

type OnRenamed = (oldId: string, id: string) => void

/** Replaces a row by the service's answer, but keeps its changes that aren't sent yet. */
function takeAnswer(lists: LinkLists, old: LinkRow, answer: ProfileLink, onRenamed: OnRenamed) {
  const row = toLinkRow(answer)
  const kept = lists.saved.links.find(({ id }) => id === old.id)
  // The group, the pin and a pending image are sent by later steps, so the working row keeps its
  // own values for them.
  lists.working = {
    ...lists.working,
    links: lists.working.links.map((each) =>
      each.id === old.id
        ? { ...row, headerId: each.headerId, featured: each.featured, ...(each.image && { image: each.image }) }
        : each,
    ),
  }
  // The answer doesn't decide the pin here: `saved` keeps its old value, or false for a new link,
  // so that `saveFeatured` still finds the difference.
  const savedRow = { ...row, featured: kept?.featured ?? false }
  lists.saved = {
    ...lists.saved,
    links: kept ? lists.saved.links.map((each) => (each === kept ? savedRow : each)) : [...lists.saved.links, savedRow],
  }
  if (row.id !== old.id) onRenamed(old.id, row.id)
}

async function removeLinks(userId: string, lists: LinkLists) {
  const links = idsIn(lists.working.links)
  for (const { id } of lists.saved.links.filter((link) => !links.has(link.id))) {
    await linksApi.removeLink(userId, id)
    // Done after each request, so if the next one fails, a repeated save doesn't remove this link
    // again.
    lists.saved = { ...lists.saved, links: lists.saved.links.filter((link) => link.id !== id) }
  }
}

async function removeHeaders(userId: string, lists: LinkLists) {
  const headers = idsIn(lists.working.headers)
  for (const { id } of lists.saved.headers.filter((header) => !headers.has(header.id))) {
    await linksApi.removeHeader(userId, id)
    // The links stay and only lose their header, just as `removeHeader` does it in the draft.
    lists.saved = {
      headers: lists.saved.headers.filter((header) => header.id !== id),
      links: lists.saved.links.map((link) => (link.headerId === id ? { ...link, headerId: null } : link)),
    }
  }
}

async function saveHeaders(userId: string, lists: LinkLists) {
  for (const header of lists.working.headers) {
    const name = header.name.trim()
    const known = lists.saved.headers.find(({ id }) => id === header.id)
    if (known?.name === name) continue
    if (known) await linksApi.renameHeader(userId, header.id, name)
    // The draft's own id is sent along with a new header, but the id in the answer is the one used
    // from here on.
    const id = known ? header.id : (await linksApi.createHeader(userId, name, header.id)).linkHeaderId
    const stored = { ...header, id, name, isNew: false }
    lists.working = replaceHeader(lists.working, header.id, stored)
    lists.saved = known
      ? replaceHeader(lists.saved, header.id, stored)
      : { ...lists.saved, headers: [...lists.saved.headers, stored] }
  }
}

async function saveRows(userId: string, lists: LinkLists, onRenamed: OnRenamed) {
  for (const { id } of lists.working.links) {
    // The row is looked up again on each turn, because the lists are replaced while requests run.
    // A link that was removed in the meantime is skipped.
    const row = lists.working.links.find((each) => each.id === id)
    const known = lists.saved.links.find((each) => each.id === id)
    if (!row || (known && !hasChanged(row, known))) continue
    const body = toLinkBody(row)
    // Both sides pass through `toLinkBody`, so the texts differ only if something that would be
    // sent differs.
    const isStored = (link: ProfileLink) => JSON.stringify(toLinkBody(toLinkRow(link))) === JSON.stringify(body)
    let answer = known ? await linksApi.updateLink(userId, id, body) : await linksApi.addLink(userId, body, id)
    // An earlier attempt may have created the link, and its answer was lost. The owner may have changed it since.
    if (!known && !isStored(answer)) answer = await linksApi.updateLink(userId, answer.linkId, body)
    takeAnswer(lists, row, answer, onRenamed)
  }
}

async function saveImages(userId: string, lists: LinkLists, onRenamed: OnRenamed) {
  for (const row of lists.working.links) {
    const { image } = row
    if (!image) continue
    const answer =
      image.kind === 'upload'
        ? await linksApi.uploadImage(userId, row.id, image.blob, image.fileName)
        : await linksApi.removeImage(userId, row.id)
    // Reached only after a successful upload. If the request fails, the image stays pending and
    // its URL remains usable.
    if (image.kind === 'upload') URL.revokeObjectURL(image.url)
    // The image must be cleared before `takeAnswer`, which would otherwise keep it as pending and
    // have it uploaded again by the next save.
    lists.working = {
      ...lists.working,
      links: lists.working.links.map((each) => (each.id === row.id ? { ...each, image: undefined } : each)),
    }
    takeAnswer(lists, row, answer, onRenamed)
  }
}

async function saveOrder(userId: string, lists: LinkLists) {
  if (orderOf(lists.working, () => true) === orderOf(lists.saved, () => true)) return
  const groups = groupsOf(lists.working).map(({ header, links }) => ({
    headerId: header?.id ?? null,
    linkIds: links.map(({ id }) => id),
  }))
  await linksApi.reorder(userId, groups)
  const stored = new Map(lists.saved.links.map((link) => [link.id, link]))
  // Takes over the order and groups that were just sent, but keeps the stored content of each
  // link, so that other differences, such as the pin, remain visible.
  lists.saved = {
    headers: lists.working.headers,
    links: lists.working.links.map((row) => ({ ...(stored.get(row.id) ?? row), headerId: row.headerId })),
  }
}

async function saveFeatured(userId: string, lists: LinkLists) {
  const [wanted, featured] = [featuredIn(lists.working), featuredIn(lists.saved)]
  if (wanted === featured) return
  // Pinning another link needs no unpin request first. Unpinning is only sent when no link is
  // wanted.
  if (wanted) await linksApi.pinFeatured(userId, wanted)
  else if (featured) await linksApi.unpinFeatured(userId, featured)
  lists.saved = { ...lists.saved, links: lists.saved.links.map((link) => ({ ...link, featured: link.id === wanted })) }
}

/** Sends the requests that turn the service's list into the edited one. Only differences are sent. */
export async function saveLinks(userId: string, lists: LinkLists, onRenamed: OnRenamed) {
  // The order matters: links need the final ids of their headers, images need the final ids of
  // their links, and order and pin refer to rows that must exist by then.
  await removeLinks(userId, lists)
  await removeHeaders(userId, lists)
  await saveHeaders(userId, lists)
  await saveRows(userId, lists, onRenamed)
  await saveImages(userId, lists, onRenamed)
  await saveOrder(userId, lists)
  await saveFeatured(userId, lists)
}
