import { createEventHook } from '@vueuse/core'
import { shallowRef } from 'vue'
import { getBridge } from '../../core/build.ts'
import {
  api,
  authJsonConfig,
  HttpError,
  httpStatusOf,
  optionalAuthJsonConfig,
  path,
  type RequestOptions,
  watchPlayer,
  withRequestKey,
} from '../../core/service/http.ts'
import { retryOnceWhenLost } from '../../core/service/quiet.ts'
import { beginAttempt } from '../../core/session/attempts.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { sourceHash } from './source-hash.ts'

/** The templates that players share on the service. */

export type PackVisibility = 'PUBLIC' | 'UNLISTED' | 'PRIVATE'
export type PreviewStatus = 'PENDING' | 'READY' | 'FAILED'

/** A template that the player has published, or copied from another's. */
export interface OwnPack {
  packId: string
  /** Of the template on the player's computer. */
  sourcePackId: string
  name: string
  visibility: PackVisibility
  status: 'ACTIVE' | 'REMOVED'
  latestVersionNumber: number | null
  latestSourceHash: string | null
  latestPreviewStatus: PreviewStatus | null
  listedVersionNumber: number | null
  /** A copy that the player's computer does not have yet. */
  draftDefinition: unknown
  forkedFrom: unknown
}

/** Another player's template that this one uses. */
export interface SavedPack {
  packId: string
  versionNumber: number
  listedVersionNumber: number | null
  authorDisplayName: string | null
  removed: boolean
  definition: unknown
  posterUrl?: string
}

export interface PackPreview {
  demoClipId: string
  status: PreviewStatus
  videoUrl?: string
  posterUrl?: string
  label: string
  gameName?: string
  headlineMoment?: string
  failureReason?: string
}

export interface PackDetail {
  packId: string
  name: string
  description?: string
  status: 'ACTIVE' | 'REMOVED'
  owner: boolean
  visibility: PackVisibility
  sourcePackId?: string
  /** Only its owner is told; `version` is the one that is shown. */
  latestVersionNumber?: number | null
  version?: {
    versionId: string
    versionNumber: number
    createdAt: string
    previewStatus: PreviewStatus
    previewStale: boolean
  }
  savedVersionNumber: number | null
  listedVersionNumber: number | null
  saveCount: number
  forkCount: number
  author?: {
    userId: string
    displayName: string
    profilePictureLink?: string
    staff?: boolean
    verified?: boolean
  } | null
  forkedFrom?: {
    packId?: string
    name?: string
    versionNumber: number
    authorDisplayName?: string
    posterUrl?: string
    removed: boolean
  }
  definition?: Readonly<Record<string, unknown>>
  assetUrls?: Readonly<Record<string, string>>
  previews: PackPreview[]
}

export interface PackVersion {
  versionId: string
  versionNumber: number
  createdAt: string
  note?: string
  previewStatus: PreviewStatus
  listed: boolean
}

export interface PublishQuota {
  publishesLeftToday: number
  dailyLimit: number
  cooldownSeconds: number
  waitSeconds: number
}

export interface PublishRequest {
  source: string
  visibility: PackVisibility
  note?: string
  packId?: string
}

/** What the service found wrong with a template. */
export interface PackRejection {
  code: 'STYLE_PACK_REJECTED'
  message: string
  path?: string
}

export type PackAnswer<Data> =
  | { status: 'ok'; data: Data }
  | { status: 'not-found' | 'error' }
  | { status: 'conflict' | 'rate-limited'; message: string }
  | { status: 'rejected'; rejection: PackRejection }

const BASE = '/api/style-packs'

const isRejection = (data: unknown): data is PackRejection =>
  (data as Partial<PackRejection> | undefined)?.code === 'STYLE_PACK_REJECTED'

async function answerOf<Data>(call: () => Promise<Data>): Promise<PackAnswer<Data>> {
  try {
    return { status: 'ok', data: await call() }
  } catch (error) {
    const data = error instanceof HttpError ? error.data : undefined
    const message = typeof data === 'string' ? data : ''
    switch (httpStatusOf(error)) {
      case 404:
        return { status: 'not-found' }
      case 409:
        return { status: 'conflict', message }
      case 429:
        return { status: 'rate-limited', message }
      case 400:
        return isRejection(data) ? { status: 'rejected', rejection: data } : { status: 'error' }
      default:
        return { status: 'error' }
    }
  }
}

/** How often the player has changed something on the service: what was read of it before that is old. */
let changes = 0

/** For what may be asked twice without harm: an answer that was lost is asked for again. */
async function change<Data>(call: () => Promise<Data>) {
  const answer = await answerOf(() => retryOnceWhenLost(call))
  changes++
  return answer
}

/** Makes one thing, however often the player has to try. */
async function makeOnce<Data>(thing: string, call: (options: RequestOptions) => Promise<Data>) {
  const { requestKey, end } = beginAttempt(thing, {})
  const answer = await change(() => call(withRequestKey(authJsonConfig(), requestKey)))
  if (answer.status === 'ok') end()
  return answer
}

/** No call fails: each answers how it ended. */
export const stylePackApi = {
  getDetail: (packId: string) =>
    answerOf(() => api.get<PackDetail>(path`/api/style-packs/${packId}`, optionalAuthJsonConfig())),
  getVersions: (packId: string) =>
    answerOf(() => api.get<PackVersion[]>(path`/api/style-packs/${packId}/versions`, optionalAuthJsonConfig())),
  getLibrary: () =>
    answerOf(() => api.get<{ own: OwnPack[]; saved: SavedPack[] }>(`${BASE}/library`, authJsonConfig())),
  getPublishQuota: () => answerOf(() => api.get<PublishQuota>(`${BASE}/publish-quota`, authJsonConfig())),
  publish: async (request: PublishRequest) =>
    makeOnce(`publish ${await sourceHash(JSON.stringify(request))}`, (options) =>
      api.post<PackDetail>(BASE, request, options),
    ),
  save: (packId: string, versionNumber?: number) =>
    change(() =>
      api.post<PackDetail>(
        path`/api/style-packs/${packId}/save`,
        versionNumber === undefined ? {} : { versionNumber },
        authJsonConfig(),
      ),
    ),
  unsave: (packId: string) => change(() => api.delete(path`/api/style-packs/${packId}/save`, authJsonConfig())),
  fork: (packId: string) =>
    makeOnce(`fork ${packId}`, (options) => api.post<PackDetail>(path`/api/style-packs/${packId}/fork`, {}, options)),
  setVisibility: (packId: string, visibility: PackVisibility) =>
    change(() => api.patch<PackDetail>(path`/api/style-packs/${packId}`, { visibility }, authJsonConfig())),
  retryPreview: (packId: string, versionNumber: number) =>
    answerOf(() =>
      api.post<PackDetail>(
        path`/api/style-packs/${packId}/versions/${versionNumber}/preview-retry`,
        {},
        authJsonConfig(),
      ),
    ),
}

/** By the id of the template on this computer. */
export const ownPacksBySource = shallowRef<ReadonlyMap<string, OwnPack>>(new Map())
/** By the service's id; nothing until it has been asked once. */
export const savedPosterUrls = shallowRef<ReadonlyMap<string, string>>()
const synced = createEventHook()
export const onCommunitySynced = synced.on

let syncing: Promise<boolean> | undefined

onSessionEnd('community templates', () => {
  ownPacksBySource.value = new Map()
  savedPosterUrls.value = undefined
  syncing = undefined
})

export function rememberOwnPack(pack: OwnPack) {
  ownPacksBySource.value = new Map(ownPacksBySource.value).set(pack.sourcePackId, pack)
}

/** Copies what the player has saved and forked on the service to this computer. False when that failed. */
export function syncCommunityPacks(): Promise<boolean> {
  syncing ??= beginSync()
  return syncing
}

function beginSync() {
  const mine = sync().finally(() => {
    if (syncing !== mine) return // the player has left meanwhile
    syncing = undefined
    savedPosterUrls.value ??= new Map()
  })
  return mine
}

async function sync(): Promise<boolean> {
  const packs = getBridge()?.stylePacks
  if (!packs || !useAuthenticationStore().isAuthenticated) return false
  const isSamePlayer = watchPlayer()
  const known = changes
  const library = await stylePackApi.getLibrary()
  if (library.status !== 'ok' || !isSamePlayer()) return false
  if (known !== changes) return sync()
  const { own, saved } = library.data
  ownPacksBySource.value = new Map(own.map((pack) => [pack.sourcePackId, pack]))
  savedPosterUrls.value = new Map(saved.flatMap(({ packId, posterUrl }) => (posterUrl ? [[packId, posterUrl]] : [])))
  try {
    const { ok } = await packs.syncCommunity({
      saved: saved.map(({ packId, versionNumber, listedVersionNumber, authorDisplayName, removed, definition }) => ({
        packId,
        versionNumber,
        ...(listedVersionNumber !== null && { listedVersionNumber }),
        ...(authorDisplayName !== null && { author: authorDisplayName }),
        removed,
        definition,
      })),
      forks: own.flatMap(({ packId, sourcePackId, draftDefinition }) =>
        draftDefinition === null ? [] : [{ packId, sourcePackId, definition: draftDefinition }],
      ),
    })
    if (ok) void synced.trigger()
    return ok && known !== changes && isSamePlayer() ? await sync() : ok
  } catch (error) {
    console.warn('[stylepacks] could not sync community packs', error)
    return false
  }
}
