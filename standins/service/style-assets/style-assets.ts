import { randomUUID } from 'node:crypto'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { SoundRef } from '../../../shared/style-packs/pack.ts'
import { SOUND_PLAY_MAX_SEC } from '../../../shared/style-packs/planning.ts'
import { soundKey } from '../../../shared/style-packs/timing.ts'
import type { Store } from '../data/store.ts'
import { makeFolder } from '../data/table.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'
import type { Player } from '../people/records.ts'
import { builtInSounds } from './built-in-sounds.ts'
import { readPicture } from './read-picture.ts'
import type { StyleAsset } from './records.ts'
import { madeSoundFile, sampleAssets } from './samples.ts'

const MOST_OF_A_KIND = 50
const MAX_IMAGE_BYTES = 2 ** 20
const MAX_SOUND_BYTES = 10 * 2 ** 20
/** Encoders add a little silence. */
const LENGTH_SLACK_SEC = 0.05
/** What ffmpeg calls the kinds of sound file that players have; none of them can name other files. */
const SOUND_FORMATS = 'mp3,wav,ogg,mov,aac,flac,matroska'

interface StyleAssetsOptions {
  store: Store
  files: Files
  tool: MediaTool
  now: () => number
}

export type StyleAssets = ReturnType<typeof createStyleAssets>

/** Pictures and sounds that templates use. They are their owner's, until a sound is shared or a template published. */
export function createStyleAssets({ store, files, tool, now }: StyleAssetsOptions) {
  const assets = store.table<StyleAsset>('style-assets', ({ id }) => id, sampleAssets)

  const ownedBy = ({ userId }: Player, kind: StyleAsset['kind']) =>
    assets
      .filter((asset) => asset.ownerId === userId && asset.kind === kind)
      .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))

  function findOwn(player: Player, id: string) {
    const asset = assets.get(id)
    if (asset?.ownerId !== player.userId) throw notFound('picture or sound')
    return asset
  }

  function findUsable(userId: string, id: string, kind: StyleAsset['kind']) {
    const asset = assets.get(id)
    if (asset?.kind !== kind) return undefined
    return asset.ownerId === userId || asset.communityShared || asset.publishedIn.length > 0 ? asset : undefined
  }

  function checkRoom(player: Player, kind: StyleAsset['kind'], upload: File, maxBytes: number) {
    if (upload.size > maxBytes) throw new Refusal(413, 'TOO_LARGE', 'The file is too large')
    if (ownedBy(player, kind).length >= MOST_OF_A_KIND)
      throw new Refusal(409, 'LIMIT_REACHED', `${MOST_OF_A_KIND} is the most`)
  }

  const common = ({ userId }: Player, upload: File) => ({
    id: randomUUID(),
    ownerId: userId,
    name: upload.name.replace(extname(upload.name), '').slice(0, 80) || 'Untitled',
    originalFilename: upload.name,
    publishedIn: [],
    createdAt: new Date(now()).toISOString(),
  })

  async function addImage(player: Player, upload: File) {
    checkRoom(player, 'IMAGE', upload, MAX_IMAGE_BYTES)
    const bytes = Buffer.from(await upload.arrayBuffer())
    const picture = readPicture(bytes)
    if (!picture) throw new Refusal(415, 'UNSUPPORTED', 'This is not a PNG, JPEG or GIF picture')
    const { ending, ...size } = picture
    const asset = common(player, upload)
    const file = `style-assets/${asset.id}${ending}`
    await files.save(file, bytes)
    return assets.put({ ...asset, ...size, kind: 'IMAGE', file, sizeBytes: bytes.length, communityShared: false })
  }

  /** Whatever comes in is kept as the one kind of file that every program plays. */
  async function addSound(player: Player, upload: File, communityShared: boolean) {
    checkRoom(player, 'SOUND', upload, MAX_SOUND_BYTES)
    const asset = common(player, upload)
    const file = `style-sounds/${asset.id}.m4a`
    const path = files.pathOf(file)
    const source = `${path}.upload`
    makeFolder(files.pathOf('style-sounds'))
    await writeFile(source, Buffer.from(await upload.arrayBuffer()))
    try {
      const output = [
        '-vn',
        '-t',
        String(SOUND_PLAY_MAX_SEC + 1),
        '-c:a',
        'aac',
        '-b:a',
        '160k',
        '-movflags',
        '+faststart',
      ]
      await tool.run(['-format_whitelist', SOUND_FORMATS, '-i', source, ...output, path]).catch(() => {
        throw new Refusal(415, 'UNSUPPORTED', 'This is not a sound that can be played')
      })
      const bytes = await readFile(path)
      const seconds = lengthOf(bytes)
      if (seconds > SOUND_PLAY_MAX_SEC + LENGTH_SLACK_SEC)
        throw new Refusal(422, 'TOO_LONG', `A sound lasts ${SOUND_PLAY_MAX_SEC} seconds at most`)
      const durationMs = Math.round(seconds * 1000)
      return assets.put({ ...asset, kind: 'SOUND', file, sizeBytes: bytes.length, durationMs, communityShared })
    } catch (error) {
      await files.remove(file)
      throw error
    } finally {
      await rm(source, { force: true })
    }
  }

  return {
    ownedBy,
    addImage,
    addSound,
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
    /** Nothing for a sound that has gone, or is another player's. */
    resolveSound({ userId }: Player, ref: SoundRef) {
      const key = soundKey(ref)
      if ('soundAssetId' in ref) {
        const sound = findUsable(userId, ref.soundAssetId, 'SOUND')
        if (!sound) return undefined
        const { name, durationMs = 0, file, ownerId, communityShared } = sound
        const source = ownerId === userId ? 'own' : communityShared ? 'community' : 'published'
        return { key, name, durationMs, url: files.address(file), source }
      }
      const slug = ref.kestovaSound
      const sound = Object.hasOwn(builtInSounds, slug) ? builtInSounds[slug] : undefined
      if (!sound) return undefined
      const { name, seconds } = sound
      return { key, name, durationMs: seconds * 1000, url: files.address(madeSoundFile(slug)), source: 'kestova' }
    },
    change: (player: Player, id: string, fields: Partial<Pick<StyleAsset, 'name' | 'communityShared'>>) => {
      const asset = findOwn(player, id)
      return assets.change(asset.id, fields) ?? asset
    },
    /** The pictures and sounds of a published template; none once it is withdrawn. */
    usePublished(packId: string, ids: readonly string[]) {
      for (const { id, publishedIn } of assets.all()) {
        const others = publishedIn.filter((each) => each !== packId)
        const isUsed = ids.includes(id)
        if (isUsed || others.length < publishedIn.length)
          assets.change(id, { publishedIn: isUsed ? [...others, packId] : others })
      }
    },
    async remove(player: Player, id: string) {
      const asset = findOwn(player, id)
      if (asset.publishedIn.length > 0) throw new Refusal(409, 'IN_USE', 'A published template uses this')
      assets.remove((each) => each.id === id)
      await files.remove(asset.file)
    },
  }
}

/** Seconds, as the header of an MP4 file has them. */
function lengthOf(film: Buffer): number {
  const header = film.indexOf('mvhd')
  return film.readUInt32BE(header + 20) / film.readUInt32BE(header + 16)
}
