/*
 * Loads the player's own playlists and the liked ones as two separate reads, so either can fail
 * without the other. The shown lists are computed from that data, the search and the order. After
 * a successful change the loaded list is edited with put instead of being read again, and the
 * shown lists follow.
 */
import { computed, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { readAllPages } from '../../../core/service/all-pages.ts'
import { settled } from '../../../core/service/quiet.ts'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Playlist } from '../../../domain/playlists/playlist.ts'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'
import { usePlaylistLikes } from '../../../domain/playlists/use-playlist-likes.ts'
import { fitsSearch } from '../../../widgets/options/fits-search.ts'

export type PlaylistSort = 'updated' | 'name'

const idOf = ({ playlistId }: Playlist) => playlistId
/**
 * A list that isn't loaded yet counts as empty.
 */
const without = (list: readonly Playlist[] = [], playlistId: string) => list.filter((each) => idOf(each) !== playlistId)

/** The player's own playlists and those that they like, searched and sorted. */
export function useOwnPlaylists() {
  const { t, locale } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const api = usePlaylistApi()
  const likes = usePlaylistLikes()

  const search = ref('')
  const sort = ref<PlaylistSort>('updated')

  async function readOwn() {
    const { userId } = session.currentUser ?? {}
    if (!userId) return []
    // The ids let readAllPages drop a playlist that moved to the next page during loading and so
    // came twice.
    return readAllPages((page, size) => api.getPlaylists({ page, size, userId, sort: 'updatedAt,desc' }), idOf)
  }
  const own = useRead(() => settled(readOwn()))
  const liked = useRead(() =>
    settled(session.currentUser ? readAllPages(api.getLikedPlaylists, idOf) : Promise.resolve([])),
  )

  const shown = (list: readonly Playlist[] = []) => {
    const isWanted = fitsSearch(search.value)
    // The locale is read here, so a change of language also sorts the names anew. With numeric
    // order, "List 5" comes before "List 15".
    const { compare } = new Intl.Collator(locale.value, { numeric: true })
    return list
      .filter(({ title }) => isWanted(title))
      .toSorted((a, b) =>
        sort.value === 'name' ? compare(a.title, b.title) : Date.parse(b.updatedAt) - Date.parse(a.updatedAt),
      )
  }

  return {
    own,
    liked,
    search,
    sort,
    shownOwn: computed(() => shown(own.data)),
    shownLiked: computed(() => shown(liked.data)),
    // Changes only the list and sends no request.
    remove: (playlistId: string) => own.put(without(own.data, playlistId)),
    async togglePrivate({ playlistId, private: wasPrivate }: Playlist) {
      try {
        // The request must contain the title, which may have been changed elsewhere since it was loaded.
        const { title } = await api.getPlaylistById(playlistId)
        const { updatedAt } = await api.updatePlaylist(playlistId, { title, isPrivate: !wasPrivate })
        // If the answer has no updatedAt, the spread adds nothing and the old time stays.
        const changed = { title, private: !wasPrivate, ...(updatedAt && { updatedAt }) }
        // The list is read again after both requests, so changes made to it in the meantime aren't
        // lost.
        own.put((own.data ?? []).map((each) => (idOf(each) === playlistId ? { ...each, ...changed } : each)))
        toast.showSuccess(t(`pages.content.playlists.${wasPrivate ? 'madePublic' : 'madePrivate'}`))
      } catch {
        toast.showError(t('pages.content.playlists.privacyFailed'))
      }
    },
    async unlike(playlist: Playlist) {
      // Marked as liked whatever the loaded data says, so that toggling takes the like away. If
      // that doesn't succeed, the playlist stays in the list.
      if (!(await likes.toggleLike({ ...playlist, likedByCurrentUser: true }))) return
      liked.put(without(liked.data, playlist.playlistId))
      toast.showSuccess(t('pages.content.playlists.unliked'))
    },
  }
}
