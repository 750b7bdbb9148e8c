import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { nameKeyOf } from '../../../shared/game-title.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { findExperience } from '../games/catalogue.ts'
import { experienceView } from '../games/views.ts'
import { createOnce } from '../http/once.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Upload } from '../media/records.ts'
import { NOTHING_TO_SEND } from '../media/uploads.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { clipForOthers, isPhonePhoto } from './for-others.ts'
import type { CloudClip } from './records.ts'
import { clipView } from './views.ts'

const MAX_MANIFEST_BYTES = 256_000
const MAX_DETAILS = 20_000

const hash = z.string().regex(/^[0-9a-f]{64}$/)
const size = z.number().int().positive()
const title = z.string().trim().max(200)
const gameName = z.string().trim().max(200)
const manifest = z.string().refine((text) => Buffer.byteLength(text) <= MAX_MANIFEST_BYTES, 'Too large')
const moment = z.iso.datetime({ offset: true })

const announcement = z.object({
  filename: z.string().min(1).max(300),
  contentType: z.string(),
  sizeBytes: size,
  posterSizeBytes: size.optional(),
  contentHash: hash.optional(),
  replacesCloudClipId: z.string().optional(),
  render: z.boolean().optional(),
  companions: z
    .array(
      z.object({
        kind: z.string().max(40),
        sizeBytes: size,
        contentHash: hash.optional(),
        details: z.string().max(MAX_DETAILS).optional(),
      }),
    )
    .max(4)
    .optional(),
})

const captureFacts = {
  capturedAt: moment.optional(),
  durationSec: z.number().positive().optional(),
  gameName: gameName.optional(),
  robloxUniverseId: z.union([z.string(), z.number()]).optional(),
}

const commit = z.object({
  uploadId: z.string(),
  origin: z.string().max(40).default('DESKTOP_UPLOAD'),
  render: z.boolean().optional(),
  replacesCloudClipId: z.string().optional(),
  title: title.optional(),
  manifest: manifest.optional(),
  matchId: z.string().optional(),
  matchStartedAt: z.union([z.string(), z.number()]).optional(),
  contentHash: hash.optional(),
  ...captureFacts,
})

const byText = (a = '', b = '') => a.localeCompare(b)

function countBy<Key extends string>(clips: readonly CloudClip[], keyOf: (clip: CloudClip) => Key | undefined) {
  const counts = new Map<Key, number>()
  for (const key of clips.map(keyOf)) if (key) counts.set(key, (counts.get(key) ?? 0) + 1)
  return [...counts].toSorted((a, b) => b[1] - a[1])
}

export function clipRoutes(service: Service): Route[] {
  const { clips, creators, posts, files, uploads, notifications, clipMedia, sanctions, now } = service
  const view = (clip: CloudClip) => clipView(service, clip)
  const timestamp = () => new Date(now()).toISOString()

  const change = (player: Player, id: string, fields: Partial<CloudClip>) =>
    view(clips.change(clips.findOwn(player, id), fields))

  /** Ends the public link when a silenced player changes the clip, so that the change reaches nobody. */
  const linkAfterChange = (player: Player, clip: CloudClip | undefined) =>
    sanctions.isSilenced(player) ? undefined : clip?.shareToken

  const changeWords = (player: Player, id: string, words: Partial<CloudClip>) =>
    change(player, id, { ...words, shareToken: linkAfterChange(player, clips.findOwn(player, id)) })

  function filtered(player: Player, query: URLSearchParams) {
    const [game, ugc, render, media] = ['game', 'ugc', 'render', 'media'].map((name) => query.get(name))
    const search = (query.get('search') ?? '').toLowerCase()
    const found = clips
      .ownedBy(player)
      .filter(
        (clip) =>
          (!game || nameKeyOf(clip.gameName ?? '') === nameKeyOf(game)) &&
          (!ugc || clip.ugc?.ugcExperienceId === ugc) &&
          (!render || String(clip.render ?? false) === render) &&
          (!media || clip.mediaKind === media) &&
          `${clip.title} ${clip.gameName}`.toLowerCase().includes(search),
      )
    const orders: Readonly<Record<string, (a: CloudClip, b: CloudClip) => number>> = {
      oldest: (a, b) => byText(a.createdAt, b.createdAt),
      game: (a, b) => byText(a.gameName, b.gameName),
      size: (a, b) => b.sizeBytes - a.sizeBytes,
      duration: (a, b) => (b.durationSec ?? 0) - (a.durationSec ?? 0),
    }
    const order = orders[query.get('sort') ?? '']
    return order ? found.toSorted(order) : found
  }

  const finishUpload = (player: Player, body: z.infer<typeof commit>) =>
    uploads.complete(player, body.uploadId, {
      purpose: 'library',
      contentHash: body.contentHash,
      made: () => clips.madeFrom(player, body.uploadId),
      make: (upload) => addUploaded(player, upload, body),
    })

  async function addUploaded(player: Player, upload: Upload, body: z.infer<typeof commit>) {
    const { uploadId, robloxUniverseId, matchId, matchStartedAt, replacesCloudClipId, contentHash, ...facts } = body
    const replaced = replacesCloudClipId ? clips.findOwn(player, replacesCloudClipId) : undefined
    const isImage = upload.contentType.startsWith('image/')
    const clip = clips.add({
      cloudClipId: randomUUID(),
      ownerId: player.userId,
      createdAt: timestamp(),
      pinned: false,
      safetyStatus: 'APPROVED',
      ...replaced,
      ...facts,
      ...(robloxUniverseId !== undefined && { ugc: findExperience(String(robloxUniverseId)) }),
      shareToken: linkAfterChange(player, replaced),
      uploadId,
      // A clip may be posted before its copy is uploaded here, so this looks for the post.
      postId: posts.findByContent(player, upload.contentHash)?.postId ?? replaced?.postId,
      file: upload.file,
      poster: upload.poster ?? (isImage ? upload.file : undefined),
      filmstrip: undefined,
      copy: undefined,
      companions: upload.companions,
      contentHash: upload.contentHash,
      sizeBytes: upload.sizeBytes,
      status: 'READY',
      mediaKind: isImage ? 'IMAGE' : 'VIDEO',
    })
    if (replaced) uploads.discardSoon(replaced)
    if (!clip.poster) void addPoster(clip)
    if (!isPhonePhoto(clip)) return clip
    await clipForOthers(service, clip).catch((error) =>
      console.warn('[service] a photo cannot be shown yet:', messageOf(error)),
    )
    return clips.findOwn(player, clip.cloudClipId)
  }

  async function addPoster(clip: CloudClip) {
    const poster = await clipMedia.poster(clip.ownerId, clip.file).catch(() => undefined) // an unreadable video has no preview
    if (poster) keepFor(clip, { poster })
  }

  /** Adds what was made for a clip, or deletes it if the player has deleted the clip meanwhile. */
  function keepFor(clip: CloudClip, made: Pick<CloudClip, 'poster' | 'filmstrip'>) {
    clips.change(clip, made)
    uploads.discardSoon(made)
  }

  /** Ends the cutting of parts that are deleted, by their ids. */
  const cutting = new Map<string, AbortController>()

  async function trim(player: Player, source: CloudClip, part: CloudClip, start: number, end: number) {
    const made: Partial<CloudClip> = {}
    const stopping = new AbortController()
    cutting.set(part.cloudClipId, stopping)
    try {
      const file = await clipMedia.cut(player.userId, source.file, start, end, stopping.signal)
      made.file = file
      const sizeBytes = (await files.sizeOf(file)) ?? 0
      // Until now, the part counted as much as the whole clip. It may be larger.
      uploads.refuseFull(player, { sizeBytes: sizeBytes - part.sizeBytes, companions: [] })
      made.poster = await clipMedia.poster(player.userId, file)
      clips.change(part, { ...made, sizeBytes, contentHash: await files.hashOf(file), status: 'READY' })
    } catch (error) {
      console.warn('[service] a clip could not be trimmed:', messageOf(error))
      clips.change(part, { status: 'FAILED' })
      if (!stopping.signal.aborted)
        notifications.notify(source.ownerId, {
          type: 'CLIP_TRIM_FAILED',
          notice: 'clipNotTrimmed',
          body: source.title ?? '',
          metadata: { sourceCloudClipId: source.cloudClipId },
        })
    }
    cutting.delete(part.cloudClipId)
    // The player may have deleted the part meanwhile, or the whole clip, whose film was kept for this.
    uploads.discardSoon(made, source)
  }

  const filmstrips = createSharedTasks<string>()
  /** The ids of the parts that were cut, by the requests' keys. */
  const parts = new Map<string, string>()
  const cutOnce = createOnce((requestKey) => clips.get(parts.get(requestKey) ?? ''))

  return [
    route('GET /api/cloud-clips', { access: 'player' }, ({ player, query }) => {
      const pageSize = Math.min(Math.max(Number(query.get('size')) || 40, 1), 100)
      const start = Math.max(Number(query.get('page')) || 0, 0) * pageSize
      return filtered(player, query)
        .slice(start, start + pageSize)
        .map(view)
    }),
    route('GET /api/cloud-clips/me/games', { access: 'player' }, ({ player, query }) =>
      countBy(filtered(player, query), (clip) => clip.gameName).map(([name, count]) => ({ name, count })),
    ),
    route('GET /api/cloud-clips/me/ugc', { access: 'player' }, ({ player, query }) => {
      const found = filtered(player, query)
      return countBy(found, (clip) => clip.ugc?.ugcExperienceId).flatMap(([id, count]) => {
        const example = found.find(({ ugc }) => ugc?.ugcExperienceId === id)
        return example?.ugc ? { gameName: example.gameName, ugc: experienceView(files, example.ugc), count } : []
      })
    }),
    route('GET /api/cloud-clips/me/kinds', { access: 'player' }, ({ player }) => {
      const own = clips.ownedBy(player)
      const renders = own.filter(({ render }) => render).length
      const screenshots = own.filter(({ render, mediaKind }) => !render && mediaKind === 'IMAGE').length
      return { screenshots, clips: own.length - renders - screenshots, renders }
    }),
    route('GET /api/cloud-clips/me/allowance', { access: 'player' }, ({ player }) => {
      const own = clips.ownedBy(player)
      const received = own.filter(({ origin }) => origin === 'SHARE_CONNECT').length
      return {
        usedBytes: clips.usedBytes(player),
        limitBytes: creators.storageBytes(player),
        ownedUsed: own.length - received,
        receivedUsed: received,
      }
    }),
    route('GET /api/cloud-clips/by-hash/:hash', { access: 'player' }, ({ player, params }) => {
      const found = clips.findUploaded(player, params.hash)
      if (!found) throw notFound('clip')
      return view(found)
    }),
    route(
      'POST /api/cloud-clips/presign',
      { access: 'player', body: announcement, perMinute: 120 },
      ({ player, body }) => {
        if (body.replacesCloudClipId) clips.findOwn(player, body.replacesCloudClipId)
        else if (body.contentHash) {
          const same = clips.findUploaded(player, body.contentHash)
          if (same) return { ...NOTHING_TO_SEND, alreadyInLibrary: same.cloudClipId }
        }
        const { render, ...announced } = body
        return uploads.announce(player, { ...announced, purpose: 'library' })
      },
    ),
    route(
      'POST /api/cloud-clips/commit',
      { access: 'player', body: commit, perMinute: 120 },
      async ({ player, body }) => reply(201, view(await finishUpload(player, body))),
    ),

    route('GET /api/cloud-clips/:cloudClipId', { access: 'player' }, ({ player, params }) =>
      view(clips.findOwn(player, params.cloudClipId)),
    ),
    route('DELETE /api/cloud-clips/:cloudClipId', { access: 'player' }, ({ player, params }) => {
      const clip = clips.findOwn(player, params.cloudClipId)
      clips.remove(clip)
      cutting.get(clip.cloudClipId)?.abort()
      uploads.discardSoon(clip)
    }),
    route('GET /api/cloud-clips/:cloudClipId/companions', { access: 'player' }, ({ player, params }) =>
      clips.findOwn(player, params.cloudClipId).companions.map(({ kind, file, details }) => ({
        kind,
        url: files.address(file),
        details,
      })),
    ),
    route(
      'PATCH /api/cloud-clips/:cloudClipId/title',
      { access: 'player', body: z.object({ title }) },
      ({ player, params, body }) => changeWords(player, params.cloudClipId, body),
    ),
    route(
      'PATCH /api/cloud-clips/:cloudClipId/game',
      { access: 'player', body: z.object({ gameName }) },
      ({ player, params, body }) => changeWords(player, params.cloudClipId, body),
    ),
    route(
      'PATCH /api/cloud-clips/:cloudClipId/manifest',
      { access: 'player', body: z.object({ manifest }) },
      ({ player, params, body }) => change(player, params.cloudClipId, body),
    ),
    route(
      'PATCH /api/cloud-clips/:cloudClipId/capture',
      { access: 'player', body: z.object(captureFacts) },
      ({ player, params, body: { robloxUniverseId, ...facts } }) =>
        changeWords(player, params.cloudClipId, {
          ...facts,
          ...(robloxUniverseId !== undefined && { ugc: findExperience(String(robloxUniverseId)) }),
        }),
    ),
    route(
      'PATCH /api/cloud-clips/:cloudClipId/pin',
      { access: 'player', body: z.object({ pinned: z.boolean() }) },
      ({ player, params, body }) => change(player, params.cloudClipId, body),
    ),
    route('POST /api/cloud-clips/:cloudClipId/filmstrip', { access: 'player' }, ({ player, params }) => {
      const clip = clips.findOwn(player, params.cloudClipId)
      if (clip.mediaKind === 'IMAGE') throw notFound('film')
      // Clients ask again until it is there.
      if (!clip.filmstrip && !filmstrips.has(clip.cloudClipId)) {
        filmstrips
          .share(clip.cloudClipId, () => clipMedia.filmstrip(player.userId, clip.file, clip.durationSec ?? 30))
          .then((filmstrip) => keepFor(clip, { filmstrip }))
          .catch((error) => console.warn('[service] a filmstrip could not be made:', error.message))
      }
      return { filmstripUrl: clip.filmstrip && files.address(clip.filmstrip) }
    }),
    route(
      'POST /api/cloud-clips/:cloudClipId/trim',
      {
        access: 'player',
        body: z.object({ startSeconds: z.number().nonnegative(), endSeconds: z.number() }),
        perMinute: 120,
      },
      async (call) => {
        const { player, params, body } = call
        const { startSeconds, endSeconds } = body
        const clip = clips.findFinished(player, params.cloudClipId)
        const isInside = startSeconds < endSeconds && endSeconds <= (clip.durationSec ?? Infinity) + 0.5
        if (!isInside || clip.mediaKind === 'IMAGE') throw new Refusal(400, 'BAD_RANGE', 'The clip has no such part')
        const part = await cutOnce(call, async (requestKey) => {
          uploads.refuseFull(player, { ...clip, companions: [] })
          const { postId, shareToken, filmstrip, uploadId, copy, ...source } = clip
          const added = clips.add({
            ...source,
            cloudClipId: randomUUID(),
            createdAt: timestamp(),
            durationSec: endSeconds - startSeconds,
            status: 'PROCESSING',
            pinned: false,
            contentHash: undefined,
            companions: [],
          })
          parts.set(requestKey, added.cloudClipId)
          void trim(player, clip, added, startSeconds, endSeconds)
          return added
        })
        return reply(202, view(part))
      },
    ),
  ]
}
