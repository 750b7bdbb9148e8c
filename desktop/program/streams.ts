import type { VodRecord } from '../../shared/records/vod.ts'
import { vodClipId } from '../library/sources/vod-clips.ts'
import { createVodEdits } from '../streams/vods/vod-edits.ts'
import { deleteVod, pruneVods, vodStorage } from '../streams/vods/vod-storage.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

/** The recordings of the player's streams. */
export function createStreamsPart({ settings }: Host, { library, vodIndex: index }: LibraryPart) {
  const refreshLibrary = () => void library.onClipWritten()
  const isInUse = (vod: VodRecord) =>
    library.isInUse(
      vodClipId(vod),
      vod.segments.map(({ path }) => path),
    )

  return {
    handlers: {
      vod: {
        list: index.list,
        storageUsage: () => vodStorage(index.list()),
        async setSettings(patch: unknown) {
          const { keepLocalVods: keep, ...others } = await settings.setVodSettings(patch)
          await pruneVods({ index, keep, isInUse, now: Date.now() })
          refreshLibrary()
          return { keepLocalVods: keep, ...others }
        },
        async deleteVod(id: string) {
          const vod = index.get(id)
          if (vod) {
            await library.endWorkOn(vodClipId(vod))
            await deleteVod(index, vod)
            refreshLibrary()
          }
          return index.list()
        },
        ...createVodEdits({ index, refreshLibrary }),
      },
    },
  }
}
