import type { Refused } from '../refused.ts'
import { request } from './define.ts'

/** The templates on this computer. */

/** A text that players write for each clip. */
export interface PerVideoText {
  /** Of its element. */
  id: string
  name: string
  placeholder: string
}

/** Where a template comes from that was saved on the service. */
export interface CommunityCopy {
  packId: string
  versionNumber: number
  /** The newest one that is offered. */
  listedVersionNumber?: number
  author?: string
  /** It is no longer offered. */
  removed: boolean
}

export interface StylePackSummary {
  id: string
  name: string
  description?: string
  /** It came with the program. */
  builtin: boolean
  elementCount: number
  triggerCount: number
  perVideoTexts: PerVideoText[]
  updatedAtMs?: number
  community?: CommunityCopy
}

export type InvalidPack = Refused<'invalid'> & { issues: readonly string[] }

type SignedOut = Refused<'not-signed-in'>
export type PackLoadFailure = InvalidPack | Refused<'not-found'>
export type PackSource = { ok: true; id: string; source: string; builtin: boolean } | PackLoadFailure
export type PackChange = { ok: true; summary: StylePackSummary } | PackLoadFailure | Refused<'builtin' | 'write-failed'>

/** A template of the player's own on the service, with the id that it goes by there. */
export interface OwnSharedPack {
  packId: string
  sourcePackId: string
}

/** What the service says about the templates that a player has there. */
export interface CommunityPacks {
  /** Those of others. */
  saved: readonly (CommunityCopy & { definition: unknown })[]
  published: readonly OwnSharedPack[]
  /** Copies that were made there and not published yet. */
  forks: readonly (OwnSharedPack & { definition: unknown })[]
}
export interface CommunitySyncDone {
  saved: number
  forks: number
  skipped: number
  /** Which template on this computer each of those is that players published from here, by the service's ids. */
  localIds: Readonly<Record<string, string>>
}
export type CommunitySync = ({ ok: true } & CommunitySyncDone) | Refused<'invalid' | 'write-failed'>

export const stylePacks = {
  list: request<() => { packs: StylePackSummary[] } & Partial<SignedOut>>('stylepacks:list'),
  get: request<(packId: string) => PackSource | SignedOut>('stylepacks:get'),
  save: request<(source: string) => PackChange | SignedOut>('stylepacks:save'),
  remove:
    request<(packId: string) => { ok: true } | Refused<'not-found' | 'builtin' | 'write-failed' | 'not-signed-in'>>(
      'stylepacks:delete',
    ),
  syncCommunity: request<(packs: CommunityPacks) => CommunitySync | SignedOut>('stylepacks:sync-community'),
  duplicate: request<(packId: string) => PackChange | SignedOut>('stylepacks:duplicate'),
  import: request<(source: string) => PackChange | SignedOut>('stylepacks:import'),
  export: request<(packId: string) => PackSource | SignedOut>('stylepacks:export'),
  createFromTemplate: request<(templateId: string, name: string) => PackChange | SignedOut>('stylepacks:create', 2),
  createPackFromSource: request<(source: string) => PackChange | SignedOut>('stylepacks:create-from-source'),
  renamePack: request<(packId: string, name: string) => PackChange | SignedOut>('stylepacks:rename', 2),
  /** The player chooses the file. */
  importPackFile:
    request<() => PackChange | SignedOut | Refused<'cancelled' | 'too-large' | 'unreadable'>>('stylepacks:import-file'),
  exportPackFile:
    request<
      (
        packId: string,
      ) => { ok: true; file: string } | PackLoadFailure | SignedOut | Refused<'cancelled' | 'write-failed'>
    >('stylepacks:export-file'),
}
