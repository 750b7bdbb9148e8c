/*
 * Keeps the shared templates in a table and decides who may see, publish, save, copy or withdraw
 * them. Publishing adds a version and starts its previews in the background; others get to see
 * that version once all of its previews are ready. Whether a template is taken down isn't stored
 * with it but asked of the content reports each time. Changes that affect which versions are in
 * use go through `keep`, which reports the pictures and sounds still needed before it stores the
 * template.
 */
import { createHash, randomUUID } from 'node:crypto'
import { messageOf } from '../../../shared/message-of.ts'
import type { PackVisibility } from '../../../shared/service/style-packs.ts'
import { type StylePack, validateStylePack } from '../../../shared/style-packs/pack.ts'
import type { Store } from '../data/store.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { Renders } from '../renders/renders.ts'
import type { StyleAssets } from '../style-assets/style-assets.ts'
import { demoClipFor } from './demo-clips.ts'
import { createPreviews, previewFile } from './previews.ts'
import type { PackDefinition, PackPreview, PackVersion, SharedPack } from './records.ts'
import { sampleStylePacks } from './samples.ts'

interface StylePacksOptions {
  store: Store
  files: Files
  tool: MediaTool
  people: People
  renders: Renders
  styleAssets: StyleAssets
  contentReports: ContentReports
  whenFilmMade: (file: string) => Promise<void>
  now: () => number
}

const SECOND_MS = 1000
const DAY_MS = 24 * 3_600_000
/**
 * Counted over the last 24 hours and across all of a player's templates, not per calendar day.
 */
const DAILY_LIMIT = 10
const COOLDOWN_SECONDS = 120
const MOST_COPIES = 100

/**
 * Relies on versions being stored in ascending order. The first version gets 0 + 1 = 1.
 */
const nextOf = (versions: readonly PackVersion[]) => (versions.at(-1)?.versionNumber ?? 0) + 1
/**
 * One failed or pending preview is enough to hold a version back. A version with an empty list of
 * previews counts as ready.
 */
const isReady = ({ previews }: PackVersion) => previews.every(({ status }) => status === 'READY')

/** The latest version that others can see. Undefined until the previews of a version exist. */
export const listedVersion = ({ versions }: SharedPack) => versions.findLast(isReady)
export const versionOf = ({ versions }: SharedPack, versionNumber: number | undefined) =>
  versions.find((version) => version.versionNumber === versionNumber)
/**
 * Takes the newest version even if its previews aren't ready. The draft is used for copies that
 * have never been published.
 */
export const definitionOf = ({ versions, draftDefinition }: SharedPack) =>
  versions.at(-1)?.definition ?? draftDefinition

/** The pictures and sounds that players have uploaded for a template. */
export function assetsOf({ elements, sounds, facecam: { border } }: StylePack) {
  // Returning an empty array from `flatMap` drops the elements that aren't images.
  const images = elements.flatMap((element) => (element.type === 'image' ? element.assetId : []))
  return {
    images: border?.kind === 'image' ? [...images, border.assetId] : images,
    sounds: sounds.flatMap(({ sound }) => ('soundAssetId' in sound ? sound.soundAssetId : [])),
  }
}

export type StylePacks = ReturnType<typeof createStylePacks>

/** The templates that players share. A published version never changes, because others have saved it. */
export function createStylePacks(options: StylePacksOptions) {
  const { store, people, styleAssets, contentReports, now } = options
  const packs = store.table<SharedPack>('style-packs', ({ packId }) => packId, sampleStylePacks)
  const previews = createPreviews({
    ...options,
    // Previews are looked up by version id alone, so this searches through all templates and hands
    // back the owner as well.
    findVersion(versionId) {
      for (const { ownerId, versions } of packs.all()) {
        const version = versions.find((each) => each.versionId === versionId)
        if (version) return { version, ownerId }
      }
      return undefined
    },
  })

  const isRemoved = ({ packId }: SharedPack) => contentReports.isTakenDown('STYLE_PACK', packId)
  // Stricter than `maySee`, even for owners: their private or unfinished templates aren't listed
  // for them either. A player who has reported a template no longer finds it in lists, but that
  // report alone doesn't stop `maySee` from opening it.
  const isListed = (viewer: Viewer, pack: SharedPack) =>
    pack.visibility === 'PUBLIC' &&
    listedVersion(pack) !== undefined &&
    maySee(viewer, pack) &&
    !isRemoved(pack) &&
    !contentReports.hasReported(viewer?.userId, 'STYLE_PACK', pack.packId)

  // The order of the checks matters. Owners pass first, whatever the state of the template. The
  // check for removal comes before the one for visibility, so a template that was taken down can
  // still be opened to say so, even if no version of it is ready.
  function maySee(viewer: Viewer, pack: SharedPack) {
    if (viewer?.userId === pack.ownerId) return true
    if (!people.mayRead(viewer, pack.ownerId)) return false
    if (isRemoved(pack)) return true // its page says that
    return (
      pack.visibility !== 'PRIVATE' &&
      listedVersion(pack) !== undefined &&
      !contentReports.isWithheld('STYLE_PACK', pack.packId)
    )
  }

  // A hidden template gives the same error as one that doesn't exist, so the answer doesn't reveal
  // it. The result can be a removed template, which is why `save` and `fork` check for that
  // themselves.
  function findFor(viewer: Viewer, packId: string) {
    const pack = packs.get(packId)
    const isOpen = pack && (maySee(viewer, pack) || contentReports.mayReview(viewer, 'STYLE_PACK', packId))
    if (!isOpen) throw notFound('template')
    return pack
  }

  // A missing template has no owner to match, so it ends in the same error as somebody else's.
  function findOwn(player: Player, packId: string) {
    const pack = packs.get(packId)
    if (pack?.ownerId !== player.userId) throw notFound('template')
    return pack
  }

  /** Keeps a template's pictures and sounds available for all who can see, have saved or have copied a version. */
  function keep(pack: SharedPack) {
    const copied = packs.all().flatMap(({ forkedFrom }) => (forkedFrom?.packId === pack.packId ? forkedFrom : []))
    // The version numbers that are still needed once the template is private. If one player has
    // saved version 1 and a copy was made from version 2, the set is 1 and 2, and a version 3 lets
    // go of its pictures.
    const taken = new Set([...Object.values(pack.saves), ...copied.map(({ versionNumber }) => versionNumber)])
    const used = pack.versions.filter(({ versionNumber }) => pack.visibility !== 'PRIVATE' || taken.has(versionNumber))
    // Validation turns the stored definition into the full form that `assetsOf` reads. It throws
    // on an invalid definition, and then nothing is stored.
    const assets = used.map(({ definition }) => assetsOf(validateStylePack(definition)))
    styleAssets.usePublished(pack.packId, [...new Set(assets.flatMap(({ images, sounds }) => [...images, ...sounds]))])
    return packs.put(pack)
  }

  // Does nothing if the player hasn't saved the template, so it can be called for any id. It goes
  // through `keep` because the last save of a version may have been what held its pictures.
  function unsave({ userId }: Player, packId: string) {
    const pack = packs.get(packId)
    if (!pack || !Object.hasOwn(pack.saves, userId)) return
    const { [userId]: _gone, ...saves } = pack.saves
    keep({ ...pack, saves })
  }

  // Reads the template afresh, because players may have saved it or its owner changed it while a
  // preview was being made. Gives undefined if the template is gone. The status of a preview has
  // no effect on which assets are in use, so `keep` isn't needed.
  function changeVersion(packId: string, versionNumber: number, change: (version: PackVersion) => PackVersion) {
    const pack = packs.get(packId)
    const versions = pack?.versions.map((each) => (each.versionNumber === versionNumber ? change(each) : each))
    return versions && packs.change(packId, { versions })
  }

  /** Makes the previews one after another. */
  async function makePreviews(packId: string, version: PackVersion) {
    for (const { demoClipId, status } of version.previews) {
      // Lets a retry or a restart carry on without repeating finished work.
      if (status === 'READY') continue
      let result: PackPreview['status'] = 'READY'
      try {
        await previews.whenMade(previewFile(version, demoClipId, 'jpg')) // taken from the video, so it comes second
      } catch (error) {
        // The preview stays PENDING in this case, which is what the loop at the start looks for.
        // Marking it as FAILED would leave it until the owner retries.
        if (options.renders.isStopped()) return // the next start continues with it
        result = 'FAILED'
        console.warn('[service] a template’s preview could not be made:', messageOf(error))
      }
      changeVersion(packId, version.versionNumber, (each) => ({
        ...each,
        previews: each.previews.map((one) => (one.demoClipId === demoClipId ? { ...one, status: result } : one)),
      }))
    }
  }

  // Picks up work that was cut short when the service last stopped. Nothing waits for it, so
  // creating the templates isn't held up by rendering.
  for (const { packId, versions } of packs.all())
    for (const version of versions)
      if (version.previews.some(({ status }) => status === 'PENDING')) void makePreviews(packId, version)

  // Sorted with the newest first, which `quotaOf` relies on when it picks times by index.
  const publishTimes = ({ userId }: Player) =>
    packs
      .filter(({ ownerId }) => ownerId === userId)
      .flatMap(({ versions }) => versions.map(({ createdAt }) => Date.parse(createdAt)))
      .filter((time) => time > now() - DAY_MS)
      .toSorted((a, b) => b - a)

  // Below the limit, the wait runs from the last publish: 50 seconds after it, 70 remain. At the
  // limit, it runs until the tenth newest is a day old, so if that was 23 hours ago, 3600 seconds
  // remain. Without any publishes, `last` is 0 and the wait comes out as 0.
  function quotaOf(player: Player) {
    const times = publishTimes(player)
    const left = Math.max(0, DAILY_LIMIT - times.length)
    const [last = 0] = times
    const nextAt = left > 0 ? last + COOLDOWN_SECONDS * SECOND_MS : (times[DAILY_LIMIT - 1] ?? 0) + DAY_MS
    return {
      publishesLeftToday: left,
      dailyLimit: DAILY_LIMIT,
      cooldownSeconds: COOLDOWN_SECONDS,
      waitSeconds: Math.max(0, Math.ceil((nextAt - now()) / SECOND_MS)),
    }
  }

  return {
    whenMade: previews.whenMade,
    isRemoved,
    quotaOf,
    findFor,
    // Doesn't check who is asking, unlike `findFor`.
    get: (packId: string) => packs.get(packId),
    /** All templates, for statistics. */
    forFigures: () => packs.all(),
    listedFor: (viewer: Viewer) => packs.filter((pack) => isListed(viewer, pack)),
    /** Whether the viewer can open a link to the template. */
    maySee: (viewer: Viewer, pack: SharedPack) => maySee(viewer, pack) && !isRemoved(pack),
    ownedBy: ({ userId }: Player) => packs.filter(({ ownerId }) => ownerId === userId),
    savedBy: ({ userId }: Player) => packs.filter(({ saves }) => Object.hasOwn(saves, userId)),
    // Adds the copies in the table to the starting number in `crowd`, which is 0 for templates
    // that players make here.
    forksOf: ({ packId, crowd }: SharedPack) =>
      crowd.forks + packs.filter(({ forkedFrom }) => forkedFrom?.packId === packId).length,

    // Adds a version to an existing template or creates a new one. With a `packId` it has to be
    // the player's own, and this is how a copy gets its first version; without one, the id in the
    // source decides.
    publish(player: Player, pack: StylePack, request: PublishedText): SharedPack {
      const known = request.packId
        ? findOwn(player, request.packId)
        : packs.find(
            // A copy that was never published can have the id of another template by chance.
            ({ ownerId, sourcePackId, versions }) =>
              ownerId === player.userId && sourcePackId === pack.id && versions.length > 0,
          )
      if (known && isRemoved(known)) throw new Refusal(409, 'REMOVED', 'This template was removed by moderation')
      const sourceHash = createHash('sha256').update(request.source).digest('hex')
      // Compared with the latest version alone, so going back to an older text is allowed.
      // Checking this before the quota means that an unchanged source is named as such even during
      // the cooldown.
      if (known?.versions.at(-1)?.sourceHash === sourceHash)
        throw new Refusal(409, 'UNCHANGED', 'Nothing has changed since the last version')
      if (quotaOf(player).waitSeconds > 0) throw new Refusal(429, 'TOO_SOON', 'You can publish again in a while')

      const time = new Date(now()).toISOString()
      const version: PackVersion = {
        versionId: randomUUID(),
        versionNumber: nextOf(known?.versions ?? []),
        createdAt: time,
        note: request.note,
        definition: request.definition,
        sourceHash,
        previews: [{ demoClipId: demoClipFor(pack), status: 'PENDING' }],
        previewsBegunAt: time,
      }
      // The order of the fields matters. `known` replaces the new id and the empty saves above it,
      // and the fields below replace what `known` brought along. Spread last, it would undo the
      // new version.
      const published = keep({
        packId: randomUUID(),
        ownerId: player.userId,
        saves: {},
        crowd: { saves: 0, forks: 0 },
        ...known,
        sourcePackId: pack.id,
        visibility: request.visibility,
        versions: [...(known?.versions ?? []), version],
        draftDefinition: undefined,
      })
      // Not awaited, so the answer comes back with the preview pending. Until it is ready, others
      // go on seeing the previous ready version, if there is one.
      void makePreviews(published.packId, version)
      return published
    },

    // Sets failed previews back to PENDING and stores that before the work begins, so a restart in
    // between continues it. Finished previews are left as they are.
    retryPreviews(player: Player, packId: string, versionNumber: number) {
      const pack = findOwn(player, packId)
      const version = versionOf(pack, versionNumber)
      if (!version) throw notFound('version')
      const begun: PackVersion = {
        ...version,
        previewsBegunAt: new Date(now()).toISOString(),
        previews: version.previews.map((each) => (each.status === 'READY' ? each : { ...each, status: 'PENDING' })),
      }
      const changed = changeVersion(packId, versionNumber, () => begun)
      void makePreviews(packId, begun)
      return changed ?? pack
    },

    save(player: Player, packId: string, versionNumber?: number) {
      const pack = findFor(player, packId)
      if (isRemoved(pack)) throw notFound('template')
      if (pack.ownerId === player.userId) throw new Refusal(409, 'YOURS', 'This template is yours already')
      // Without a number, the player gets the newest version that is ready. Saving again replaces
      // the earlier number, as there is one entry per player.
      const version = versionNumber === undefined ? listedVersion(pack) : versionOf(pack, versionNumber)
      if (!version || !isReady(version)) throw notFound('version')
      return keep({ ...pack, saves: { ...pack.saves, [player.userId]: version.versionNumber } })
    },
    /** Also works for a template that has been withdrawn. */
    unsave,
    /** Deletes the player's templates, except those that others have saved. */
    forget(player: Player) {
      for (const pack of packs.filter(({ ownerId }) => ownerId === player.userId)) {
        // Withdrawing comes first, so that `keep` releases the assets of versions that nobody has
        // saved or copied, even if the template itself is deleted next.
        const withdrawn = keep({ ...pack, visibility: 'PRIVATE' })
        if (Object.keys(withdrawn.saves).length === 0) packs.remove(({ packId }) => packId === pack.packId)
      }
      for (const { packId } of packs.all()) unsave(player, packId)
    },

    fork(player: Player, packId: string) {
      const pack = findFor(player, packId)
      const version = listedVersion(pack)
      if (!version || isRemoved(pack)) throw notFound('template')
      // Published templates count towards the limit as well, not just copies.
      const own = packs.filter(({ ownerId }) => ownerId === player.userId)
      if (own.length >= MOST_COPIES)
        throw new Refusal(409, 'LIMIT_REACHED', `You have ${MOST_COPIES} templates here, and that is the most`)
      const ids = new Set(own.map(({ sourcePackId }) => sourcePackId))
      const sourcePackId = freeId(version.definition.id, ids)
      // Stored without `keep`, since a copy has no versions to collect assets from. Its pictures
      // are held through the original, where `keep` counts the version in `forkedFrom`.
      return packs.put({
        packId: randomUUID(),
        ownerId: player.userId,
        sourcePackId,
        visibility: 'PRIVATE',
        versions: [],
        draftDefinition: { ...version.definition, id: sourcePackId },
        forkedFrom: { packId, versionNumber: version.versionNumber },
        saves: {},
        crowd: { saves: 0, forks: 0 },
      })
    },

    setVisibility: (player: Player, packId: string, visibility: PackVisibility) => {
      const pack = findOwn(player, packId)
      if (isRemoved(pack)) throw new Refusal(409, 'REMOVED', 'This template was removed by moderation')
      // Going private narrows the assets in use to the versions that were saved or copied, and
      // opening the template again brings back the rest.
      return keep({ ...pack, visibility })
    },
  }
}

export interface PublishedText {
  /**
   * Used here just for its hash, to notice an unchanged text. What gets stored is `definition`.
   */
  source: string
  definition: PackDefinition
  visibility: PackVisibility
  note?: string | undefined
  packId?: string | undefined
}

const ID_MAX = 64

/**
 * Tries the plain id first, then adds numbers: if `shout` and `shout-2` are taken, the result is
 * `shout-3`. The base is shortened to leave room for the ending, so a 64-character id keeps at
 * most 62 characters before `-2`. Hyphens at the cut are dropped to avoid a double one.
 */
function freeId(base: string, taken: ReadonlySet<string>): string {
  for (let number = 1; ; number++) {
    const ending = number === 1 ? '' : `-${number}`
    const id = base.slice(0, ID_MAX - ending.length).replace(/-+$/, '') + ending
    if (!taken.has(id)) return id
  }
}
