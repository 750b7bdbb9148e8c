import type { StylePackSummary } from '../../../shared/bridge/style-packs.ts'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { getBridge } from '../../core/build.ts'
import { failureText } from '../../core/service/http.ts'
import { pictureIdsOf } from './picture-ids.ts'
import { resolveStyleAssets } from './style-assets.ts'

export interface ReadPack {
  pack: StylePack
  /** Of its pictures, by their ids. */
  assetUrls: Readonly<Record<string, string>>
}

/** As they were at that time. */
const known = new Map<string, { updatedAtMs: number; read: Promise<ReadPack> }>()

/** Without them the template is drawn all the same, but read anew the next time. */
async function findPictures(packId: string, ids: readonly string[]) {
  try {
    return await resolveStyleAssets(ids)
  } catch (error) {
    console.warn('[stylepacks] could not find the pictures of a template', failureText(error))
    known.delete(packId)
    return {}
  }
}

async function read(id: string): Promise<ReadPack> {
  const answer = await getBridge()?.stylePacks.get(id)
  if (!answer?.ok) throw new Error(`"${id}" cannot be read`)
  // It knows thousands of icons.
  const { loadStylePackYaml } = await import('../../../shared/style-packs/pack-text.ts')
  const pack = loadStylePackYaml(answer.source)
  return { pack, assetUrls: await findPictures(id, pictureIdsOf(pack)) }
}

/** A template with all that it takes to draw it; it is read anew only when it has changed. */
export function readPack({ id, updatedAtMs }: Pick<StylePackSummary, 'id' | 'updatedAtMs'>): Promise<ReadPack> {
  const last = known.get(id)
  if (last && last.updatedAtMs === updatedAtMs) return last.read
  const reading = read(id)
  if (updatedAtMs !== undefined) known.set(id, { updatedAtMs, read: reading })
  reading.catch(() => known.delete(id))
  return reading
}
