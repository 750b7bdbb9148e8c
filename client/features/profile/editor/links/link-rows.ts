import type { LinkBody } from '../../../../domain/profiles/links/links-api.ts'
import type { LinkHeader, ProfileLink } from '../../../../domain/profiles/links/profile-links.ts'

export const MAX_MANUAL_LINKS = 25
export const MAX_LINK_HEADERS = 10
export const MAX_LINK_NAME = 80
export const MAX_HEADER_NAME = 40
export const MAX_LINK_CODE = 64

/** A picture that isn't saved yet: a new one, with a temporary address to show it, or its removal. */
type StagedImage =
  | { readonly kind: 'upload'; readonly blob: Blob; readonly fileName: string; readonly url: string }
  | { readonly kind: 'remove' }

/** A link while the list is being edited. Every field has a value. */
export interface LinkRow extends Required<Omit<ProfileLink, 'linkId' | 'code'>> {
  /** A temporary id until the service has given it one. */
  readonly id: string
  readonly isNew: boolean
  readonly code: string
  readonly image?: StagedImage | undefined
}

export interface HeaderRow {
  readonly id: string
  readonly isNew: boolean
  readonly name: string
  readonly holdsAccounts: boolean
}

export interface LinkRows {
  readonly headers: readonly HeaderRow[]
  readonly links: readonly LinkRow[]
}

export const toLinkRow = (link: ProfileLink): LinkRow => ({
  id: link.linkId,
  isNew: false,
  headerId: link.headerId ?? null,
  type: link.type ?? 'LINK',
  linkName: link.linkName,
  linkAddress: link.linkAddress,
  code: link.code ?? '',
  iconMode: link.iconMode ?? 'BRAND',
  iconKey: link.iconKey ?? null,
  color: link.color ?? null,
  showOnProfile: link.showOnProfile ?? true,
  showOnShared: link.showOnShared ?? true,
  featured: link.featured ?? false,
  source: link.source ?? 'MANUAL',
  integration: link.integration ?? null,
  imageUrl: link.imageUrl ?? null,
})

export const toHeaderRow = ({ linkHeaderId, name, holdsAccounts = false }: LinkHeader): HeaderRow => ({
  id: linkHeaderId,
  isNew: false,
  name,
  holdsAccounts,
})

export const newLinkRow = (headerId: string | null, type: 'LINK' | 'CODE'): LinkRow => ({
  ...toLinkRow({ linkId: crypto.randomUUID(), linkName: '', linkAddress: '', type, headerId }),
  isNew: true,
})

/** The address of the picture that the link shows. */
export const imageOf = ({ image, imageUrl }: LinkRow) =>
  image ? (image.kind === 'upload' ? image.url : null) : imageUrl

export function toProfileLink({ id, isNew: _new, image: _image, ...row }: LinkRow): ProfileLink {
  return { ...row, linkId: id }
}

/**
 * Whether a link from a linked account can only be hidden or moved. Links to channels can also get a name and a look.
 */
export const isReadOnly = ({ source, integration }: Pick<LinkRow, 'source' | 'integration'>) =>
  source === 'INTEGRATION' && integration !== 'TWITCH' && integration !== 'YOUTUBE'

export const toLinkBody = (row: LinkRow): LinkBody => ({
  linkName: row.linkName.trim(),
  linkAddress: row.linkAddress.trim(),
  type: row.type,
  code: row.type === 'CODE' ? row.code.trim() : null,
  // The service refuses this mode before the picture is uploaded. The upload sets it.
  iconMode: row.iconMode === 'IMAGE' && !row.imageUrl ? 'ICON' : row.iconMode,
  iconKey: row.iconKey,
  color: row.color,
  showOnProfile: row.showOnProfile,
  showOnShared: row.showOnShared,
  headerId: row.headerId,
})

const COMPARED = [
  'type',
  'linkName',
  'linkAddress',
  'code',
  'iconMode',
  'iconKey',
  'color',
  'showOnProfile',
  'showOnShared',
] as const

export const hasChanged = (row: LinkRow, saved: LinkRow) => COMPARED.some((field) => row[field] !== saved[field])

export interface RowGroup {
  readonly header: HeaderRow | undefined
  readonly links: readonly LinkRow[]
}

/** First the links without an existing header, then those below each header. Groups may be empty. */
export function groupsOf({ headers, links }: LinkRows): readonly RowGroup[] {
  const known = new Set(headers.map(({ id }) => id))
  return [
    { header: undefined, links: links.filter(({ headerId }) => !headerId || !known.has(headerId)) },
    ...headers.map((header) => ({ header, links: links.filter(({ headerId }) => headerId === header.id) })),
  ]
}

/** A text that describes the order of the rows, so that two lists can be compared. */
export function orderOf(rows: LinkRows, isCounted: (id: string) => boolean): string {
  const groups = groupsOf(rows).filter(({ header }) => !header || isCounted(header.id))
  return JSON.stringify(groups.map(({ header, links }) => [header?.id, ...links.map(({ id }) => id).filter(isCounted)]))
}

export const featuredIn = ({ links }: LinkRows) => links.find(({ featured }) => featured)?.id

export type RowProblem = 'name' | 'address' | 'code'

const isNameWrong = (name: string, max: number) => !name.trim() || name.trim().length > max

function problemOf(row: LinkRow): RowProblem | undefined {
  if (isReadOnly(row)) return undefined
  if (isNameWrong(row.linkName, MAX_LINK_NAME)) return 'name'
  if (row.source === 'INTEGRATION') return undefined
  if (row.type === 'LINK') return row.linkAddress.trim() ? undefined : 'address'
  return /^\S+$/.test(row.code.trim()) ? undefined : 'code'
}

/** What the service would refuse, by row id. */
export function findProblems({ headers, links }: LinkRows): ReadonlyMap<string, RowProblem> {
  const found = new Map<string, RowProblem>()
  for (const { id, name } of headers) if (isNameWrong(name, MAX_HEADER_NAME)) found.set(id, 'name')
  for (const row of links) {
    const problem = problemOf(row)
    if (problem) found.set(row.id, problem)
  }
  return found
}
