/*
 * Builds the answers that clients get about shared style packs: the full page, the version list,
 * the gallery card, the owner's own entry and a player's saved copy. Each view starts by choosing
 * a version, which may be the last one, the listed one or the one that the viewer saved. Names,
 * posters, save counts and the link to a parent template then come from the small helpers at the
 * top. What a viewer gets depends on whether they own the pack, may see it, or meet a pack that
 * was removed.
 */
import type { PreviewStatus } from '../../../shared/service/style-packs.ts'
import { stylePackSchema } from '../../../shared/style-packs/pack.ts'
import { gameNameOf } from '../media/sample-films.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { demoClips, headlineOf, lengthOf } from './demo-clips.ts'
import { previewFile } from './previews.ts'
import type { PackPreview, PackVersion, SharedPack } from './records.ts'
import { assetsOf, definitionOf, listedVersion, versionOf } from './style-packs.ts'

/** After this time, previews that were started must be finished or have failed. */
const STALE_MS = 15 * 60_000

/**
 * The views ask for just these five topics, so a caller can pass the whole service or a smaller
 * object. `Service` is imported as a type, which adds no import at run time.
 */
type Topics = Pick<Service, 'files' | 'people' | 'stylePacks' | 'styleAssets' | 'now'>

/**
 * `saves` has one key for each user, so saving again can't count twice. Three keys and a crowd of
 * 40 give 43.
 */
const saveCountOf = ({ saves, crowd }: SharedPack) => Object.keys(saves).length + crowd.saves
/**
 * Gives the saved version's number, not the version itself. Without a viewer, or without a save,
 * the result is null.
 */
const savedVersion = ({ saves }: SharedPack, viewer: Viewer) => (viewer && saves[viewer.userId]) ?? null
const nameOf = (pack: SharedPack) => definitionOf(pack)?.name ?? ''

/**
 * A preview's own poster wins. Otherwise the poster is the `jpg` that belongs to the same version
 * and demo clip as the `mp4`.
 */
const posterFile = (version: PackVersion, { poster, demoClipId }: PackPreview) =>
  poster ?? previewFile(version, demoClipId, 'jpg')

function posterOf({ files }: Topics, version: PackVersion | undefined) {
  // Takes the first ready preview in the stored order, so a failed or pending one before it is
  // passed over.
  const ready = version?.previews.find(({ status }) => status === 'READY')
  // Undefined without a version or without a ready preview.
  return version && ready && files.address(posterFile(version, ready))
}

function previewStatusOf({ previews }: PackVersion): PreviewStatus {
  // A failure outweighs everything else: READY, PENDING and FAILED together give FAILED. This
  // check must therefore come before the one for PENDING.
  if (previews.some(({ status }) => status === 'FAILED')) return 'FAILED'
  // A version with no previews at all counts as READY, because neither check finds anything.
  return previews.some(({ status }) => status === 'PENDING') ? 'PENDING' : 'READY'
}

function previewViews({ files }: Topics, version: PackVersion) {
  const pack = stylePackSchema.parse(version.definition)
  // `flatMap` lets a preview vanish by returning an empty array, while a returned object becomes
  // one entry.
  return version.previews.flatMap((preview) => {
    const { demoClipId, status } = preview
    const clip = demoClips[demoClipId]
    // A preview whose demo clip isn't known is left out, so the answer can be shorter than
    // `version.previews`.
    if (!clip) return []
    // Addresses are given for ready previews alone. A pending or failed one keeps its label and
    // headline but has no video or poster.
    const isReady = status === 'READY'
    return {
      demoClipId,
      status,
      label: clip.label,
      gameName: gameNameOf(clip.film),
      headlineMoment: headlineOf(clip, pack),
      videoUrl: isReady ? files.address(previewFile(version, demoClipId, 'mp4')) : undefined,
      posterUrl: isReady ? files.address(posterFile(version, preview)) : undefined,
      failureReason: undefined,
    }
  })
}

/** The template from which this one was copied, as far as this viewer may know. */
function forkView(topics: Topics, { forkedFrom }: SharedPack, viewer: Viewer) {
  if (!forkedFrom) return undefined
  const { versionNumber } = forkedFrom
  // Keeps the same keys in the answers that hide the parent, so clients can read one shape in
  // every case.
  const unnamed = { packId: undefined, name: undefined, authorDisplayName: undefined, posterUrl: undefined }
  const parent = topics.stylePacks.get(forkedFrom.packId)
  // A parent that can't be found is reported just like a removed one. This comes before the
  // question of visibility, which needs a parent to ask about.
  if (!parent || topics.stylePacks.isRemoved(parent)) return { ...unnamed, versionNumber, removed: true }
  // The parent exists but is closed to this viewer, who learns the version number and that it
  // wasn't removed, but no name, author or poster.
  if (!topics.stylePacks.maySee(viewer, parent)) return { ...unnamed, versionNumber, removed: false }
  return {
    packId: parent.packId,
    name: nameOf(parent),
    versionNumber,
    authorDisplayName: topics.people.card(parent.ownerId)?.displayName,
    posterUrl: posterOf(topics, versionOf(parent, versionNumber)),
    removed: false,
  }
}

function versionView(version: PackVersion, now: number) {
  const { versionId, versionNumber, createdAt, previewsBegunAt } = version
  const previewStatus = previewStatusOf(version)
  // Only pending previews can be stale, and only after more than 15 minutes. Begun at 12:00:00,
  // they are still fresh at exactly 12:15:00 and stale a millisecond later.
  const previewStale = previewStatus === 'PENDING' && Date.parse(previewsBegunAt) < now - STALE_MS
  return { versionId, versionNumber, createdAt, previewStatus, previewStale }
}

/** The empty fields of a template that staff have removed. */
const NOTHING_LEFT = {
  description: undefined,
  latestVersionNumber: undefined,
  version: undefined,
  listedVersionNumber: null,
  saveCount: 0,
  forkCount: 0,
  author: undefined,
  forkedFrom: undefined,
  definition: undefined,
  assetUrls: undefined,
  previews: [],
}

/** A template with everything that its page shows. */
export function packDetail(topics: Topics, pack: SharedPack, viewer: Viewer) {
  const { people, stylePacks, styleAssets, files, now } = topics
  const { packId, ownerId, visibility, sourcePackId, versions } = pack
  // False for a viewer who isn't signed in, since undefined never equals an owner's id.
  const owner = viewer?.userId === ownerId
  const savedVersionNumber = savedVersion(pack, viewer)
  // These fields are in the answer for a removed pack too. `sourcePackId` goes to the owner alone.
  const common = {
    packId,
    name: nameOf(pack),
    owner,
    visibility,
    savedVersionNumber,
    sourcePackId: owner ? sourcePackId : undefined,
  }
  // Returning here keeps the definition, the previews and the author of a removed pack out of the
  // answer.
  if (stylePacks.isRemoved(pack)) {
    return { ...common, ...NOTHING_LEFT, status: 'REMOVED' as const }
  }
  // Owners see their last version even while it isn't listed. Everyone else sees the listed one.
  const version = owner ? versions.at(-1) : listedVersion(pack)
  // Lets an owner who has no version yet still see the contents of the draft.
  const definition = version?.definition ?? pack.draftDefinition
  // The parsed form serves to find the assets. The answer itself carries `definition` as it was
  // stored.
  const parsed = definition && stylePackSchema.parse(definition)
  // Images are looked up under the owner's id, not the viewer's. An image that isn't found is
  // skipped, so `assetUrls` may lack an id that the definition names.
  const images = parsed ? assetsOf(parsed).images.flatMap((id) => styleAssets.findImage(ownerId, id) ?? []) : []
  return {
    ...common,
    status: 'ACTIVE' as const,
    description: definition?.description,
    latestVersionNumber: owner ? (versions.at(-1)?.versionNumber ?? null) : undefined,
    version: version && versionView(version, now()),
    listedVersionNumber: listedVersion(pack)?.versionNumber ?? null,
    saveCount: saveCountOf(pack),
    forkCount: stylePacks.forksOf(pack),
    author: people.card(ownerId),
    forkedFrom: forkView(topics, pack, viewer),
    definition,
    assetUrls: Object.fromEntries(images.map(({ id, file }) => [id, files.address(file)])),
    previews: version ? previewViews(topics, version) : [],
  }
}

/** Newest first. Others only see versions with complete previews. */
export function versionList(pack: SharedPack, viewer: Viewer) {
  // Compared by identity below, so `listed` is true only for the very object that `listedVersion`
  // returns.
  const listed = listedVersion(pack)
  // `filter` and `toReversed` both make new arrays, so the stored order stays as it is. With
  // versions 1, 2 and 3, and 2 still pending, a stranger gets 3, 1 and the owner gets 3, 2, 1.
  return pack.versions
    .filter((version) => viewer?.userId === pack.ownerId || previewStatusOf(version) === 'READY')
    .toReversed()
    .map((version) => ({
      versionId: version.versionId,
      versionNumber: version.versionNumber,
      createdAt: version.createdAt,
      note: version.note,
      previewStatus: previewStatusOf(version),
      listed: version === listed,
    }))
}

/** A template as the gallery shows it. */
export function packCard(topics: Topics, pack: SharedPack, viewer: Viewer) {
  // The card shows the listed version to everyone, the owner included.
  const version = listedVersion(pack)
  const demoClipId = version?.previews[0]?.demoClipId ?? ''
  const clip = demoClips[demoClipId]
  // Without a listed version these defaults apply, and the card shows no triggers and counts of 0.
  const { format = 'source', triggers = [], elements = [] } = version?.definition ?? {}
  return {
    packId: pack.packId,
    name: nameOf(pack),
    posterUrl: posterOf(topics, version),
    videoUrl: version && topics.files.address(previewFile(version, demoClipId, 'mp4')),
    format,
    durationSec: clip && lengthOf(clip),
    triggers: triggers.map(({ on }) => on),
    elementCount: elements.length,
    triggerCount: triggers.length,
    saveCount: saveCountOf(pack),
    savedVersionNumber: savedVersion(pack, viewer),
    forkedFrom: forkView(topics, pack, viewer),
    author: topics.people.card(pack.ownerId),
  }
}

/**
 * The pack as its owner's list shows it, based on the last version and the draft. The viewer
 * matters only for the parent template. This function doesn't compare them with the owner, so the
 * caller decides who gets the answer.
 */
export function ownPack(topics: Topics, pack: SharedPack, viewer: Viewer) {
  const latest = pack.versions.at(-1)
  return {
    packId: pack.packId,
    sourcePackId: pack.sourcePackId,
    name: nameOf(pack),
    visibility: pack.visibility,
    status: topics.stylePacks.isRemoved(pack) ? ('REMOVED' as const) : ('ACTIVE' as const),
    latestVersionNumber: latest?.versionNumber ?? null,
    latestSourceHash: latest?.sourceHash ?? null,
    latestPreviewStatus: latest ? previewStatusOf(latest) : null,
    listedVersionNumber: listedVersion(pack)?.versionNumber ?? null,
    draftDefinition: pack.draftDefinition ?? null,
    forkedFrom: forkView(topics, pack, viewer) ?? null,
  }
}

/** A saved template. Players keep the version that they have saved, even if the template was withdrawn. */
export function savedPack(topics: Topics, pack: SharedPack, viewer: Viewer) {
  // `savedVersion` says null for "nothing saved", which becomes undefined before the lookup.
  const version = versionOf(pack, savedVersion(pack, viewer) ?? undefined)
  // An empty array rather than null, so that callers can use this with `flatMap` and drop packs
  // without a saved version.
  if (!version) return []
  // Visibility affects only the listed number, which becomes null once the viewer may no longer
  // see the pack. The saved definition is given either way.
  const isOpen = topics.stylePacks.maySee(viewer, pack)
  return {
    packId: pack.packId,
    versionNumber: version.versionNumber,
    listedVersionNumber: (isOpen && listedVersion(pack)?.versionNumber) || null,
    authorDisplayName: topics.people.card(pack.ownerId)?.displayName ?? null,
    removed: topics.stylePacks.isRemoved(pack),
    definition: version.definition,
    posterUrl: posterOf(topics, version),
  }
}
