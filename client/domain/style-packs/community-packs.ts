/*
 * Talks to the service about shared templates and copies the player's own and saved ones to this
 * computer. Requests go through `answerOf`, which turns errors into a `PackAnswer`; those that
 * change the library also go through `change`, which counts them. A sync reads the library, hands
 * it to the bridge and keeps the local ids it answers. It notes the player and the count
 * beforehand: if the player differs afterwards it stops, and if the count differs it starts over.
 * The end of a session empties the shared state.
 */
import { createEventHook } from '@vueuse/core'
import { shallowRef } from 'vue'
import type { OwnPack, PackDetail, PackVisibility, PublishRequest } from '../../../shared/service/style-packs.ts'
import { getBridge } from '../../core/build.ts'
import { ask } from '../../core/service/ask.ts'
import { failureText, HttpError, httpStatusOf, watchPlayer } from '../../core/service/http.ts'
import { retryOnceWhenLost } from '../../core/service/quiet.ts'
import { beginAttempt } from '../../core/session/attempts.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { sourceHash } from './source-hash.ts'

export type {
  OwnPack,
  PackDetail,
  PackPreview,
  PackVersion,
  PackVisibility,
  PublishQuota,
  PublishRequest,
} from '../../../shared/service/style-packs.ts'

/** The templates that players share on the service. */

/** What the service found wrong with a template. */
interface PackRejection {
  code: 'STYLE_PACK_REJECTED'
  message: string
  path?: string
}

export type PackAnswer<Data> =
  | { status: 'ok'; data: Data }
  | { status: 'not-found' | 'error' }
  | { status: 'conflict' | 'rate-limited'; message: string }
  | { status: 'rejected'; rejection: PackRejection }

const PACK = { packId: '' } as const
const SHOWN_PACK = { ...PACK, previews: [{ demoClipId: '' }] } as const
const LIBRARY = { own: [{ ...PACK, sourcePackId: '' }], saved: [PACK] } as const

/**
 * The data may be anything the service sent, so only the code is looked at, and undefined is
 * allowed for.
 */
const isRejection = (data: unknown): data is PackRejection =>
  (data as Partial<PackRejection> | undefined)?.code === 'STYLE_PACK_REJECTED'

async function answerOf<Data>(call: () => Promise<Data>): Promise<PackAnswer<Data>> {
  try {
    return { status: 'ok', data: await call() }
  } catch (error) {
    // Only an `HttpError` carries a body; for other errors the message stays empty.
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
        // A 400 without the rejection code has no reason that could be shown, so it ends as a
        // plain error.
        return isRejection(data) ? { status: 'rejected', rejection: data } : { status: 'error' }
      default:
        console.warn('[stylepacks] the gallery could not be asked', failureText(error))
        return { status: 'error' }
    }
  }
}

/** Grows with each change that the player makes on the service, so that older answers can be dropped. */
let changes = 0

/** Makes a change that may safely be repeated, and does so if its answer was lost. */
async function change<Data>(call: () => Promise<Data>) {
  const answer = await answerOf(() => retryOnceWhenLost(call))
  // Counted even when the answer is an error, because a request whose answer was lost may still
  // have been carried out. A sync that noted 4 before this then finds 5 and reads the library
  // again.
  changes++
  return answer
}

/** Makes one thing, however often the player has to try. */
async function sendOnce<Data>(thing: string, call: (options: { requestKey: string }) => Promise<Data>) {
  // The same thing gets the same key until `end` is called, so the service can tell a repeated try
  // from a second wish.
  const { requestKey, end } = beginAttempt(thing, {})
  const answer = await change(() => call({ requestKey }))
  // After any other answer the attempt stays open, and the player's next try brings the same key.
  if (answer.status === 'ok') end()
  return answer
}

/** No call fails: each answers how it ended. */
export const stylePackApi = {
  getDetail: (packId: string) => answerOf(() => ask('GET /api/style-packs/:packId', { packId }, { needs: SHOWN_PACK })),
  getVersions: (packId: string) =>
    answerOf(() => ask('GET /api/style-packs/:packId/versions', { packId }, { needs: [{ versionId: '' }] })),
  getLibrary: () => answerOf(() => ask('GET /api/style-packs/library', {}, { needs: LIBRARY })),
  getPublishQuota: () => answerOf(() => ask('GET /api/style-packs/publish-quota', {}, { needs: { waitSeconds: 0 } })),
  // The hash covers the whole request: sending it unchanged continues the same attempt, while an
  // edited one counts as a new thing.
  publish: async (request: PublishRequest) =>
    sendOnce(`publish ${await sourceHash(JSON.stringify(request))}`, (options) =>
      ask('POST /api/style-packs', { body: request }, { ...options, needs: PACK }),
    ),
  save: (packId: string, versionNumber?: number) =>
    change(() =>
      ask(
        'POST /api/style-packs/:packId/save',
        { packId, body: versionNumber === undefined ? {} : { versionNumber } },
        { needs: SHOWN_PACK },
      ),
    ),
  unsave: (packId: string) => change(() => ask('DELETE /api/style-packs/:packId/save', { packId })),
  fork: (packId: string) =>
    sendOnce(`fork ${packId}`, (options) =>
      ask('POST /api/style-packs/:packId/fork', { packId, body: {} }, { ...options, needs: PACK }),
    ),
  setVisibility: (packId: string, visibility: PackVisibility) =>
    change(() => ask('PATCH /api/style-packs/:packId', { packId, body: { visibility } }, { needs: SHOWN_PACK })),
  // Not counted as a change, so a running sync does not start over because of it.
  retryPreview: (packId: string, versionNumber: number) =>
    answerOf(() =>
      ask(
        'POST /api/style-packs/:packId/versions/:versionNumber/preview-retry',
        { packId, versionNumber, body: {} },
        { needs: SHOWN_PACK },
      ),
    ),
}

/** By the id of the template on this computer. */
export const ownPacksByLocalId = shallowRef<ReadonlyMap<string, OwnPack>>(new Map())
/** By the service's id; nothing until it has been asked once. */
export const savedPosterUrls = shallowRef<ReadonlyMap<string, string>>()
const synced = createEventHook()
export const onCommunitySynced = synced.on

/**
 * The run under way, shared by those who ask meanwhile; undefined when none is.
 */
let syncing: Promise<boolean> | undefined

onSessionEnd('community templates', () => {
  ownPacksByLocalId.value = new Map()
  savedPosterUrls.value = undefined
  // Otherwise the next player would be given the run of the one who left.
  syncing = undefined
})

export function rememberOwnPack(localId: string, pack: OwnPack) {
  // A shallow ref notices only a new value, not a change inside the map, so the map is copied
  // first.
  ownPacksByLocalId.value = new Map(ownPacksByLocalId.value).set(localId, pack)
}

const byLocalId = (own: readonly OwnPack[], localIds: Readonly<Record<string, string>>) =>
  new Map(
    own.flatMap((pack) => {
      // A template for which the bridge gave no local id is left out.
      const id = localIds[pack.packId]
      return id === undefined ? [] : [[id, pack] as const]
    }),
  )

/** Answers the id by which the player edits a template of their own. One that is only elsewhere comes here first. */
export async function bringOwnPack({ packId, sourcePackId, definition }: PackDetail): Promise<string> {
  // Fills `ownPacksByLocalId`, which the next step searches. Its result is not looked at: after a
  // failure the entries of before still serve.
  await syncCommunityPacks()
  const known = [...ownPacksByLocalId.value].find(([, pack]) => pack.packId === packId)
  // The local id can differ from the service's, so the known one goes first and the source id only
  // stands in for it.
  const id = known?.[0] ?? sourcePackId ?? ''
  const packs = getBridge()?.stylePacks
  const found = await packs?.get(id).catch(() => undefined)
  // Only a plain "not-found" leads to an import. When the bridge did not answer, the template may
  // well be here, and importing could make a second one.
  if (!packs || !definition || !found || found.ok || found.reason !== 'not-found') return id
  const { stringify } = await import('yaml')
  // `id` comes after the spread so that it replaces the definition's own. A line width of 0 keeps
  // the yaml library from folding long texts.
  const brought = await packs.import(stringify({ ...definition, id }, { lineWidth: 0 })).catch(() => undefined)
  return brought?.ok ? brought.summary.id : id
}

/** Copies what the player has saved and forked on the service to this computer. False when that failed. */
export function syncCommunityPacks(): Promise<boolean> {
  syncing ??= beginSync()
  return syncing
}

function beginSync() {
  const mine = sync().finally(() => {
    // Compared by identity: a run that ends late must not clear the one which the next player has
    // started.
    if (syncing !== mine) return // the player has left meanwhile
    syncing = undefined
    // A run that ended before a library came leaves an empty map, which tells "asked" from "not
    // asked yet". Posters already there are kept.
    savedPosterUrls.value ??= new Map()
  })
  return mine
}

async function sync(): Promise<boolean> {
  const packs = getBridge()?.stylePacks
  if (!packs || !useAuthenticationStore().isAuthenticated) return false
  const isSamePlayer = watchPlayer()
  // Noted before the library is read, so that a change made during the reading is noticed too.
  const known = changes
  const library = await stylePackApi.getLibrary()
  if (library.status !== 'ok' || !isSamePlayer()) return false
  // The list may have been put together before the change, so it is read anew before anything is
  // copied.
  if (known !== changes) return sync()
  const { own, saved } = library.data
  // Set before the copying, so the posters are known even if the bridge fails. Templates without
  // one have no entry.
  savedPosterUrls.value = new Map(saved.flatMap(({ packId, posterUrl }) => (posterUrl ? [[packId, posterUrl]] : [])))
  try {
    // Own templates are split by their draft: those without one go as published, by ids alone, and
    // those with one go as forks together with it.
    const answer = await packs.syncCommunity({
      saved: saved.map(({ packId, versionNumber, listedVersionNumber, authorDisplayName, removed, definition }) => ({
        packId,
        versionNumber,
        ...(listedVersionNumber && { listedVersionNumber }),
        ...(authorDisplayName && { author: authorDisplayName }),
        removed,
        definition,
      })),
      published: own
        .filter(({ draftDefinition }) => !draftDefinition)
        .map(({ packId, sourcePackId }) => ({ packId, sourcePackId })),
      forks: own.flatMap(({ packId, sourcePackId, draftDefinition }) =>
        draftDefinition ? [{ packId, sourcePackId, definition: draftDefinition }] : [],
      ),
    })
    if (!answer.ok) return false
    // Told before the checks below, because the bridge has done its copying by now, whatever they
    // decide.
    void synced.trigger()
    // Checked a second time, since the player can also leave during the copying; the local ids
    // would then land in the next one's map.
    if (!isSamePlayer()) return false
    // What was just copied may hold a template given up meanwhile, so another round has to correct
    // it.
    if (known !== changes) return await sync()
    ownPacksByLocalId.value = byLocalId(own, answer.localIds)
    return true
  } catch (error) {
    console.warn('[stylepacks] could not sync community packs', error)
    return false
  }
}
