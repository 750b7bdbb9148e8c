import { computed, onMounted, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { readAllPages } from '../../../core/service/all-pages.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Playlist } from '../../../domain/playlists/playlist.ts'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'
import { usePlaylistLikes } from '../../../domain/playlists/use-playlist-likes.ts'
import { fitsSearch } from '../../../widgets/options/fits-search.ts'

export type PlaylistSort = 'updated' | 'name'

const idOf = ({ playlistId }: Playlist) => playlistId

/** The player's own playlists and those that they like, as the screen searches and sorts them. */
export function useOwnPlaylists() {
  const { t, locale } = useI18n()
  const toast = useKestovaToast()
  const session = useAuthenticationStore()
  const api = usePlaylistApi()
  const likes = usePlaylistLikes()

  const own = shallowRef<readonly Playlist[]>([])
  const liked = shallowRef<readonly Playlist[]>([])
  const state = ref<'loading' | 'done' | 'error'>('loading')
  const search = ref('')
  const sort = ref<PlaylistSort>('updated')

  /** Answers whether it could; what is listed stays when not. */
  async function reloadOwn(): Promise<boolean> {
    const userId = session.currentUser?.userId
    if (!userId) return true
    try {
      own.value = await readAllPages((page, size) => {
        return api.getPlaylists({ page, size, userId, sort: 'updatedAt,desc' })
      }, idOf)
      return true
    } catch {
      return false
    }
  }

  async function loadLiked() {
    if (session.currentUser) liked.value = await readAllPages(api.getLikedPlaylists, idOf).catch(() => [])
  }

  async function load() {
    state.value = 'loading'
    const [isRead] = await Promise.all([reloadOwn(), loadLiked()])
    state.value = isRead ? 'done' : 'error'
  }
  onMounted(load)

  const shown = (list: readonly Playlist[]) => {
    const isWanted = fitsSearch(search.value)
    const { compare } = new Intl.Collator(locale.value, { numeric: true })
    return list
      .filter(({ title }) => isWanted(title))
      .toSorted((a, b) =>
        sort.value === 'name' ? compare(a.title, b.title) : Date.parse(b.updatedAt) - Date.parse(a.updatedAt),
      )
  }
  const remove = (playlistId: string) => (own.value = own.value.filter((each) => idOf(each) !== playlistId))

  return {
    own,
    liked,
    state,
    search,
    sort,
    shownOwn: computed(() => shown(own.value)),
    shownLiked: computed(() => shown(liked.value)),
    load,
    reloadOwn,
    remove,
    async togglePrivate({ playlistId, private: wasPrivate }: Playlist) {
      try {
        // The name goes along, and may have changed elsewhere since it was listed.
        const { title } = await api.getPlaylistById(playlistId)
        const { updatedAt } = await api.updatePlaylist(playlistId, { title, isPrivate: !wasPrivate })
        own.value = own.value.map((each) =>
          idOf(each) === playlistId
            ? { ...each, title, private: !wasPrivate, updatedAt: updatedAt ?? each.updatedAt }
            : each,
        )
        toast.showSuccess(t(`pages.content.playlists.${wasPrivate ? 'madePublic' : 'madePrivate'}`))
      } catch {
        toast.showError(t('pages.content.playlists.privacyFailed'))
      }
    },
    async unlike(playlist: Playlist) {
      if (!(await likes.toggleLike({ ...playlist, likedByCurrentUser: true }))) return
      liked.value = liked.value.filter((each) => idOf(each) !== playlist.playlistId)
      toast.showSuccess(t('pages.content.playlists.unliked'))
    },
  }
}
