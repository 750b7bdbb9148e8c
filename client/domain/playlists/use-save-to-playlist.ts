import { computed, reactive, ref, watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { productEvents } from '../../core/analytics/product-events.ts'
import { retryOnceWhenLost, settled } from '../../core/service/quiet.ts'
import { useRead } from '../../core/service/use-read.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { type OwnPlaylist, playlistLimit } from './playlist.ts'
import { usePlaylistApi } from './playlists-api.ts'

interface Options {
  readonly isOpen: Readonly<Ref<boolean>>
  readonly game: () => { readonly title: string; readonly externalGameId: string }
  /** The player has closed it, and the game is in a playlist in which it wasn't before. */
  readonly onSaved: (externalGameId: string) => void
}

/** It can't take the game; one that has it can always give it up. */
export const isFullFor = ({ containsGame, itemCount, itemLimit }: OwnPlaylist) =>
  !containsGame && itemCount >= playlistLimit(itemLimit)

/** Puts one game into the player's playlists and takes it out again. */
export function useSaveToPlaylist({ isOpen, game, onSaved }: Options) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = usePlaylistApi()

  /** Playlists whose change the service has yet to answer. */
  const changing = reactive(new Set<string>())
  const isNaming = ref(false)
  const newTitle = ref('')
  const isCreating = ref(false)
  const canCreate = computed(() => newTitle.value.trim() !== '' && !isCreating.value)

  /** The data of one opening of the dialog. Work that is still running when it closes belongs to the same one. */
  const newOpening = () => ({ game: game(), savedTo: new Set<string>(), work: new Set<Promise<unknown>>() })
  let opening = newOpening()
  /** The playlist that is being created. A new attempt uses the same key, so that there is no second one. */
  let wish: { readonly title: string; readonly requestKey: string } | undefined

  const playlists = useRead(() => settled(api.getMyPlaylists(opening.game.externalGameId)), { isLazy: true })
  watch(
    () => playlists.status,
    (status) => !['loading', 'ok'].includes(status) && toast.showError(t('toast.playlist.loadFailed')),
  )

  /** Puts the game in, or takes it out. */
  async function setHeld(playlistId: string, held: typeof opening.game, isWanted: boolean) {
    try {
      if (isWanted) await api.addItemToPlaylist(playlistId, held)
      else await api.removeItemFromPlaylist(playlistId, held.externalGameId)
    } catch (error) {
      // A refusal means that the playlist is full, or that the change was made and its answer lost. So it is looked up.
      const now = await api.getMyPlaylists(held.externalGameId).catch(() => [])
      if (now.find((each) => each.playlistId === playlistId)?.containsGame !== isWanted) throw error
    }
  }

  /** The list may have been read anew meanwhile, and know it. */
  function showHeld(playlistId: string, containsGame: boolean) {
    const { data = [] } = playlists
    const changed = data.find((each) => each.playlistId === playlistId)
    if (!changed || changed.containsGame === containsGame) return
    const itemCount = changed.itemCount + (containsGame ? 1 : -1)
    playlists.put(data.map((each) => (each === changed ? { ...each, containsGame, itemCount } : each)))
  }

  async function change({ playlistId, containsGame }: OwnPlaylist) {
    const { game: changed, savedTo } = opening
    changing.add(playlistId)
    try {
      await setHeld(playlistId, changed, !containsGame)
      savedTo[containsGame ? 'delete' : 'add'](playlistId)
      if (opening.game === changed) showHeld(playlistId, !containsGame)
      toast.showSuccess(t(`toast.playlist.${containsGame ? 'removedFromPlaylist' : 'savedToPlaylist'}`))
    } catch {
      toast.showError(t(`toast.playlist.${containsGame ? 'removeFailed' : 'saveFailed'}`))
    } finally {
      changing.delete(playlistId)
    }
  }

  async function createWithGame(title: string) {
    const { game: added, savedTo } = opening
    isCreating.value = true
    try {
      if (wish?.title !== title) wish = { title, requestKey: crypto.randomUUID() }
      const { requestKey } = wish
      const { playlistId } = await retryOnceWhenLost(() => api.createPlaylist({ title, isPrivate: false }, requestKey))
      await setHeld(playlistId, added, true)
      wish = undefined
      productEvents.playlistCreated('quick_save')
      savedTo.add(playlistId)
      toast.showSuccess(t('toast.playlist.savedToPlaylist'))
      stopNaming()
      newTitle.value = ''
      if (isOpen.value) await playlists.refresh()
    } catch {
      toast.showError(t('toast.playlist.createFailed'))
    } finally {
      isCreating.value = false
    }
  }

  function stopNaming() {
    isNaming.value = false
  }

  function keep(work: Promise<unknown>) {
    const { work: all } = opening
    all.add(work)
    void work.finally(() => all.delete(work))
  }

  async function end({ game: ended, savedTo, work }: typeof opening) {
    stopNaming()
    newTitle.value = ''
    await Promise.all(work)
    if (savedTo.size > 0) onSaved(ended.externalGameId)
  }

  watch(
    isOpen,
    (opens, wasOpen) => {
      if (opens) {
        opening = newOpening()
        void playlists.load()
      } else if (wasOpen) void end(opening)
    },
    { immediate: true },
  )

  return {
    playlists,
    shown: computed(() => (playlists.data ?? []).filter(({ locked }) => !locked)),
    changing,
    isNaming,
    newTitle,
    isCreating,
    canCreate,
    toggle(playlist: OwnPlaylist) {
      if (!changing.has(playlist.playlistId) && !isFullFor(playlist)) keep(change(playlist))
    },
    create() {
      if (canCreate.value) keep(createWithGame(newTitle.value.trim()))
    },
    stopNaming,
  }
}
