import { nextTick, shallowRef, watch, type Ref } from 'vue'
import { isClip, isVod, type LibraryItem } from '../../../domain/captures/items.ts'
import { trackDesktopEvent } from '../../../domain/streaming/desktop-events.ts'
import type { LightboxApi } from '../../editor/index.ts'

export const isProcessing = (item: LibraryItem) => isClip(item) && item.processing !== undefined

/** The item that is open in the viewer, always in its latest state. */
export function useViewer(listed: Readonly<Ref<readonly LibraryItem[]>>) {
  const item = shallowRef<LibraryItem>()
  /** Controls the open viewer. */
  const player = shallowRef<LightboxApi | null>(null)

  watch(listed, (items) => {
    const shown = item.value
    if (!shown) return
    // Once a clip was downloaded, its local entry replaces the one of the cloud.
    const isFetched = ({ cloudClipId }: LibraryItem) => !shown.filePath && cloudClipId === shown.cloudClipId
    item.value = items.find(({ id }) => id === shown.id) ?? items.find(isFetched) ?? shown
  })

  const isOpen = ({ id }: LibraryItem) => item.value?.id === id

  function open(next: LibraryItem) {
    if (isProcessing(next)) return
    if (isVod(next) && !isOpen(next)) {
      trackDesktopEvent('desktop_vod_opened', { moments: next.vod.momentCount, markers: next.vod.markerCount })
    }
    item.value = next
  }

  function openById(id: string | undefined): boolean {
    const next = listed.value.find((each) => each.id === id)
    if (next) open(next)
    return next !== undefined
  }

  return {
    item,
    player,
    isOpen,
    open,
    openById,
    close() {
      item.value = undefined
    },
    /** Call it after the file was changed. Shows the new state at the same position, or the clip with the result. */
    async follow(clipId: string) {
      if (item.value?.id !== clipId) {
        if (!openById(clipId)) item.value = undefined
        return
      }
      await nextTick()
      player.value?.reloadVideo()
    },
  }
}
export type Viewer = ReturnType<typeof useViewer>
