/*
 * Keeps the pictures and sounds that players upload for templates, each as a record in a table
 * that points to a stored file. An upload has to fit under the limit for its kind, then its file
 * is written, and the record comes last, so a failed write leaves no record. Changes by an owner
 * go through findOwn, which throws, while use in a template goes through findUsable, which returns
 * undefined. The list publishedIn ties both together: while it has entries, other players can use
 * the asset and its owner can't remove it.
 */
import { randomUUID } from 'node:crypto'
import { extname } from 'node:path'
import type { ResolvedSound } from '../../../shared/service/style-assets.ts'
import type { SoundRef } from '../../../shared/style-packs/pack.ts'
import { soundKey } from '../../../shared/style-packs/timing.ts'
import type { Store } from '../data/store.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'
import type { ShownMedia } from '../media/shown-media.ts'
import type { Player } from '../people/records.ts'
import { keepSound } from './keep-sound.ts'
import type { KestovaSounds } from './kestova-sounds.ts'
import type { StyleAsset } from './records.ts'
import { sampleAssets } from './samples.ts'

/**
 * Counted per player and per kind, so 50 pictures and 50 sounds fit side by side.
 */
const MOST_OF_A_KIND = 50
/**
 * 1,048,576 bytes. A picture of exactly this size still passes.
 */
const MAX_IMAGE_BYTES = 2 ** 20
/** The largest size in which templates are drawn, so pictures needn't be larger. */
const FRAME_PIXELS = 1920 * 1080

interface StyleAssetsOptions {
  store: Store
  files: Files
  tool: MediaTool
  shownMedia: ShownMedia
  kestovaSounds: KestovaSounds
  /**
   * Milliseconds since 1970, as Date takes them.
   */
  now: () => number
}

export type StyleAssets = ReturnType<typeof createStyleAssets>

/**
 * The pictures and sounds for templates. Only their owner can use them, until a sound is shared or a template is
 * published.
 */
export function createStyleAssets({ store, files, tool, shownMedia, kestovaSounds, now }: StyleAssetsOptions) {
  const assets = store.table<StyleAsset>('style-assets', ({ id }) => id, sampleAssets)

  // Newest first. The dates come from toISOString, so comparing them as text puts them in order of
  // time.
  const ownedBy = ({ userId }: Player, kind: StyleAsset['kind']) =>
    assets
      .filter((asset) => asset.ownerId === userId && asset.kind === kind)
      .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))

  function findOwn(player: Player, id: string) {
    const asset = assets.get(id)
    // An unknown id and another player's asset get the same refusal.
    if (asset?.ownerId !== player.userId) throw notFound('picture or sound')
    return asset
  }

  function findUsable(userId: string, id: string, kind: StyleAsset['kind']) {
    const asset = assets.get(id)
    // An id of the other kind counts as missing.
    if (asset?.kind !== kind) return undefined
    // One published template is enough to open the asset to everybody, not just within that
    // template.
    return asset.ownerId === userId || asset.communityShared || asset.publishedIn.length > 0 ? asset : undefined
  }

  function checkRoom(player: Player, kind: StyleAsset['kind']) {
    if (ownedBy(player, kind).length >= MOST_OF_A_KIND)
      throw new Refusal(409, 'LIMIT_REACHED', `${MOST_OF_A_KIND} is the most`)
  }

  // "hit.final.wav" is named "hit.final", cut to 80 characters. An empty name becomes "Untitled".
  const common = ({ userId }: Player, upload: File) => ({
    id: randomUUID(),
    ownerId: userId,
    name: upload.name.replace(extname(upload.name), '').slice(0, 80) || 'Untitled',
    originalFilename: upload.name,
    publishedIn: [],
    createdAt: new Date(now()).toISOString(),
  })

  async function addImage(player: Player, upload: File) {
    if (upload.size > MAX_IMAGE_BYTES) throw new Refusal(413, 'TOO_LARGE', 'The file is too large')
    checkRoom(player, 'IMAGE')
    const given = new Uint8Array(await upload.arrayBuffer())
    const { ending, content, ...size } = await shownMedia.picture(player.userId, given, { mostPixels: FRAME_PIXELS })
    // Judged by the ending that the media code reports, not by the name of the upload.
    if (ending === '.webp') throw new Refusal(415, 'UNSUPPORTED', 'This is not a PNG, JPEG or GIF picture')
    const asset = common(player, upload)
    const file = `style-assets/${asset.id}${ending}`
    await files.save(file, content)
    // The size is that of the stored content, which can differ from the upload's.
    return assets.put({ ...asset, ...size, kind: 'IMAGE', file, sizeBytes: content.length, communityShared: false })
  }

  async function addSound(player: Player, upload: File, communityShared: boolean) {
    checkRoom(player, 'SOUND')
    const asset = common(player, upload)
    const file = `style-sounds/${asset.id}.m4a`
    // The await inside the object finishes before put is called. Kind, file and sharing come last,
    // so nothing spread above can replace them.
    return assets.put({
      ...asset,
      ...(await keepSound(upload, file, { files, tool })),
      kind: 'SOUND',
      file,
      communityShared,
    })
  }

  return {
    ownedBy,
    addImage,
    addSound,
    get: (id: string) => assets.get(id),
    findImage: (userId: string, id: string) => findUsable(userId, id, 'IMAGE'),
    /** Newest first. */
    sharedSounds: () =>
      assets
        .filter(({ kind, communityShared }) => kind === 'SOUND' && communityShared)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    findShared(id: string) {
      const asset = assets.get(id)
      if (!asset?.communityShared) throw notFound('sound')
      return asset
    },
    /** Undefined if the sound was deleted, or belongs to another player. */
    resolveSound({ userId }: Player, ref: SoundRef): ResolvedSound | undefined {
      const key = soundKey(ref)
      if ('soundAssetId' in ref) {
        const sound = findUsable(userId, ref.soundAssetId, 'SOUND')
        if (!sound) return undefined
        // A record without a duration counts as 0 ms.
        const { name, durationMs = 0, file, ownerId, communityShared } = sound
        // The order matters: an owner's shared sound is still "own". What is neither own nor
        // shared got past findUsable because it is published.
        const source = ownerId === userId ? 'own' : communityShared ? 'community' : 'published'
        return { key, name, durationMs, url: files.address(file), source }
      }
      const sound = kestovaSounds.find(ref.kestovaSound)
      if (!sound) return undefined
      const { name, durationMs, file } = sound
      return { key, name, durationMs, url: files.address(file), source: 'kestova' }
    },
    change: (player: Player, id: string, fields: Partial<Pick<StyleAsset, 'name' | 'communityShared'>>) => {
      const asset = findOwn(player, id)
      return assets.change(asset.id, fields) ?? asset
    },
    /** Notes which pictures and sounds a published template uses. Without any, the template was withdrawn. */
    usePublished(packId: string, ids: readonly string[]) {
      for (const { id, publishedIn } of assets.all()) {
        // Taking the template out first prevents duplicates when it is published again.
        const others = publishedIn.filter((each) => each !== packId)
        const isUsed = ids.includes(id)
        // Skips assets that this template neither uses now nor used before. With publishedIn [a,
        // b], withdrawing b leaves a shorter list, [a], which is stored.
        if (isUsed || others.length < publishedIn.length)
          assets.change(id, { publishedIn: isUsed ? [...others, packId] : others })
      }
    },
    async remove(player: Player, id: string) {
      const asset = findOwn(player, id)
      if (asset.publishedIn.length > 0) throw new Refusal(409, 'IN_USE', 'A published template uses this')
      // The record goes first, so if deleting the file fails, no record points to a missing file.
      assets.remove((each) => each.id === id)
      await files.remove(asset.file)
    },
  }
}
