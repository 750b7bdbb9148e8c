import { useObjectUrl } from '@vueuse/core'
import { computed, shallowRef } from 'vue'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'

/** A picture on the service, or one that the player has cropped but not saved yet. */
type Cover = { readonly link: string } | { readonly image: Blob; readonly fileName: string }

/** A playlist's own cover. Without one, it shows its first game's picture. */
export function usePlaylistCover() {
  const api = usePlaylistApi()
  const stored = shallowRef<Cover>()
  const wanted = shallowRef<Cover>()
  const pictureUrl = useObjectUrl(computed(() => (wanted.value && 'image' in wanted.value ? wanted.value.image : null)))

  return {
    isOwn: computed(() => wanted.value !== undefined),
    hasChanged: computed(() => wanted.value !== stored.value),
    url: computed(() => (wanted.value && 'link' in wanted.value ? wanted.value.link : pictureUrl.value)),
    begin(link: string | undefined) {
      stored.value = link ? { link } : undefined
      wanted.value = stored.value
    },
    choose(image: Blob, fileName: string) {
      wanted.value = { image, fileName }
    },
    useFirstGame() {
      wanted.value = undefined
    },
    async store(playlistId: string) {
      const cover = wanted.value
      if (cover && 'image' in cover) await api.uploadPlaylistCoverImage(playlistId, cover.image, cover.fileName)
      else if (!cover) await api.deletePlaylistCoverImage(playlistId)
      stored.value = cover
    },
    /** Call it when the playlist was deleted, and its stored picture with it. A new picture can still be saved. */
    loseStored() {
      stored.value = undefined
      if (wanted.value && 'link' in wanted.value) wanted.value = undefined
    },
  }
}
export type PlaylistCover = ReturnType<typeof usePlaylistCover>
