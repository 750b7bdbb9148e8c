import type { Page, PageQuery } from './pages.ts'
import type { Person } from './people.ts'

/** The templates that players share on the service. */

export type PackVisibility = 'PUBLIC' | 'UNLISTED' | 'PRIVATE'
export type PreviewStatus = 'PENDING' | 'READY' | 'FAILED'

/** A template as its author wrote it. Nobody has checked it for whoever reads it. */
type PackDefinition = Readonly<Record<string, unknown>>

/** Where a copied template comes from, as far as the player may know. */
interface PackParent {
  readonly packId?: string | null
  readonly name?: string | null
  readonly versionNumber: number
  readonly authorDisplayName?: string | null
  readonly posterUrl?: string | null
  readonly removed: boolean
}

/** A template that the player has published, or copied from another's. */
export interface OwnPack {
  readonly packId: string
  /** Of the template on the player's computer. */
  readonly sourcePackId: string
  readonly name: string
  readonly visibility: PackVisibility
  readonly status: 'ACTIVE' | 'REMOVED'
  readonly latestVersionNumber: number | null
  readonly latestSourceHash: string | null
  readonly latestPreviewStatus: PreviewStatus | null
  readonly listedVersionNumber: number | null
  /** A copy that the player's computer does not have yet. */
  readonly draftDefinition: PackDefinition | null
  readonly forkedFrom?: PackParent | null
}

/** Another player's template that this one uses. */
interface SavedPack {
  readonly packId: string
  readonly versionNumber: number
  readonly listedVersionNumber: number | null
  readonly authorDisplayName: string | null
  readonly removed: boolean
  readonly definition: PackDefinition
  readonly posterUrl?: string | null
}

/** A demo clip in a template. */
export interface PackPreview {
  readonly demoClipId: string
  readonly status: PreviewStatus
  readonly videoUrl?: string | null
  readonly posterUrl?: string | null
  readonly label: string
  readonly gameName?: string | null
  readonly headlineMoment?: string | null
  readonly failureReason?: string | null
}

/** A template with everything that its page shows. */
export interface PackDetail {
  readonly packId: string
  readonly name: string
  readonly description?: string | null
  readonly status: 'ACTIVE' | 'REMOVED'
  readonly owner: boolean
  readonly visibility: PackVisibility
  /** Only its owner is told these two; `version` is the one that is shown. */
  readonly sourcePackId?: string | null
  readonly latestVersionNumber?: number | null
  readonly version?: {
    readonly versionId: string
    readonly versionNumber: number
    readonly createdAt: string
    readonly previewStatus: PreviewStatus
    readonly previewStale: boolean
  } | null
  readonly savedVersionNumber: number | null
  readonly listedVersionNumber: number | null
  readonly saveCount: number
  readonly forkCount: number
  readonly author?: Person | null
  readonly forkedFrom?: PackParent | null
  readonly definition?: PackDefinition | null
  /** Of its pictures, by their ids. */
  readonly assetUrls?: Readonly<Record<string, string>> | null
  readonly previews: readonly PackPreview[]
}

export interface PackVersion {
  readonly versionId: string
  readonly versionNumber: number
  readonly createdAt: string
  readonly note?: string | null
  readonly previewStatus: PreviewStatus
  readonly listed: boolean
}

/** A template in the gallery. */
export interface PackCard {
  readonly packId: string
  readonly name: string
  readonly posterUrl?: string | null
  readonly videoUrl?: string | null
  readonly format: string
  readonly durationSec?: number | null
  /** What its rules wait for. */
  readonly triggers: readonly unknown[]
  readonly elementCount: number
  readonly triggerCount: number
  readonly saveCount: number
  readonly savedVersionNumber: number | null
  readonly forkedFrom?: PackParent | null
  readonly author?: Person | null
}

export interface PublishQuota {
  readonly publishesLeftToday: number
  readonly dailyLimit: number
  readonly cooldownSeconds: number
  readonly waitSeconds: number
}

export interface PublishRequest {
  /** Its text. */
  readonly source: string
  readonly visibility: PackVisibility
  /** What this version changes. */
  readonly note?: string
  /** Of one that was published before. */
  readonly packId?: string
}

export interface StylePackCalls {
  'GET /api/community/browse/styles': {
    query: PageQuery & { sort?: 'POPULAR' | 'RECENT' | 'ALPHABETICAL'; search?: string | undefined }
    answer: Page<PackCard>
  }
  'GET /api/style-packs/library': { answer: { readonly own: readonly OwnPack[]; readonly saved: readonly SavedPack[] } }
  'GET /api/style-packs/publish-quota': { answer: PublishQuota }
  'GET /api/style-packs/:packId': { answer: PackDetail }
  'GET /api/style-packs/:packId/versions': { answer: readonly PackVersion[] }
  'POST /api/style-packs': { body: PublishRequest; answer: PackDetail }
  /** Without a number, the version that the gallery lists. */
  'POST /api/style-packs/:packId/save': { body: { versionNumber?: number }; answer: PackDetail }
  'DELETE /api/style-packs/:packId/save': object
  'POST /api/style-packs/:packId/fork': { body: Record<string, never>; answer: PackDetail }
  'PATCH /api/style-packs/:packId': { body: { visibility: PackVisibility }; answer: PackDetail }
  'POST /api/style-packs/:packId/versions/:versionNumber/preview-retry': {
    body: Record<string, never>
    answer: PackDetail
  }
}
