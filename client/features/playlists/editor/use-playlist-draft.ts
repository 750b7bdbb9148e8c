import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { retryOnceWhenLost } from '../../../core/service/quiet.ts'
import type { useBegun } from '../../../core/session/begun.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import type { Game } from '../../../domain/games/game.ts'
import { ownPlaylistChanged } from '../../../domain/playlists/own-playlist-changes.ts'
import { playlistLimit } from '../../../domain/playlists/playlist.ts'
import { usePlaylistApi } from '../../../domain/playlists/playlists-api.ts'
import {
  draftOf,
  emptyDraft,
  hasSameGames,
  hasSameWords,
  MAX_DESCRIPTION,
  MAX_TITLE,
  type PlaylistDraft,
  rebase,
  toggleGame,
} from './playlist-draft.ts'
import { usePlaylistCover } from './use-playlist-cover.ts'

type Mutable<Type> = { -readonly [Key in keyof Type]: Type[Key] }

/**
 * The draft of a new playlist, or of the one with this id. Nothing is stored until it is saved. `post` gives the request
 * a key by which the service recognises the draft when it is posted again.
 */
export function usePlaylistDraft(givenId: string | undefined, post: ReturnType<typeof useBegun>['post']) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = usePlaylistApi()
  const cover = usePlaylistCover()

  const playlistId = ref(givenId)
  let isNew = givenId === undefined
  const stored = shallowRef(emptyDraft)
  const draft: Mutable<PlaylistDraft> = shallowReactive({ ...emptyDraft })
  const limit = ref(playlistLimit(undefined))
  /** The number of entries whose game isn't in the catalogue any more. They are lost when the list is changed. */
  const lostGames = ref(0)
  const isLoading = ref(givenId !== undefined)
  const saving = shallowRef<Promise<boolean>>()
  /** A change has failed, or only its answer was lost. So it isn't known whether the old or the new version is stored. */
  const isUnsure = ref(false)
  /** For a playlist that is created once more. */
  let newKey: string | undefined

  const hasNewGames = computed(() => !hasSameGames(draft.games, stored.value.games))
  const isDirty = computed(
    () => isUnsure.value || !hasSameWords(draft, stored.value) || hasNewGames.value || cover.hasChanged.value,
  )
  const isBusy = computed(() => isLoading.value || saving.value !== undefined)
  const canSave = computed(() => {
    const hasGoodWords =
      draft.title.trim() !== '' && draft.title.length <= MAX_TITLE && draft.description.length <= MAX_DESCRIPTION
    return !isBusy.value && hasGoodWords && (isDirty.value || !playlistId.value)
  })

  /** Returns false if the playlist can't be loaded. */
  async function load(): Promise<boolean> {
    if (!givenId) return true
    try {
      const playlist = await api.getPlaylistById(givenId)
      stored.value = draftOf(playlist)
      Object.assign(draft, stored.value)
      limit.value = playlistLimit(playlist.itemLimit)
      lostGames.value = playlist.items.filter(({ externalGame }) => !externalGame).length
      cover.begin((playlist.hasCustomCoverImage && playlist.coverImageLink) || undefined)
      return true
    } catch {
      toast.showError(t('toast.playlist.fetchFailed'))
      return false
    } finally {
      isLoading.value = false
    }
  }

  const words = () => ({
    title: draft.title.trim(),
    description: draft.description.trim(),
    isPrivate: draft.isPrivate,
  })

  const send = (requestKey: string) => retryOnceWhenLost(() => api.createPlaylist(words(), requestKey))

  async function create() {
    const made = await (newKey ? send(newKey) : post(send))
    // An earlier attempt may have created it with other texts. They are updated next.
    stored.value = draftOf(made)
    playlistId.value = made.playlistId
    productEvents.playlistCreated('editor')
  }

  /** Call it when another window has deleted the playlist. The draft is kept, to create it again. */
  function loseStored() {
    isNew = true
    playlistId.value = undefined
    newKey = crypto.randomUUID()
    stored.value = emptyDraft
    isUnsure.value = false
    cover.loseStored()
  }

  /** Returns false if the playlist was deleted. */
  async function readAnew(id: string): Promise<boolean> {
    const answer = await api.getPlaylistView(id)
    if (answer.status === 'deleted') return false
    if (answer.status !== 'ok') throw new Error('The playlist cannot be read')
    const now = draftOf(answer.data)
    if (!isUnsure.value) Object.assign(draft, rebase(draft, stored.value, now))
    stored.value = now
    isUnsure.value = false
    return true
  }

  async function surely(change: Promise<unknown>) {
    isUnsure.value = true
    await change
    isUnsure.value = false
  }

  async function storeWords(id: string) {
    await surely(api.updatePlaylist(id, words()))
    stored.value = { ...stored.value, ...words() }
  }

  async function storeGames(id: string) {
    const { games } = draft
    const items = games.map(({ externalGameId, name }, sortOrder) => ({ sortOrder, externalGameId, title: name }))
    await surely(api.updatePlaylistItems(id, items))
    stored.value = { ...stored.value, games }
  }

  /** Stores all unsaved parts, one after another. Parts that fail stay in the draft. */
  async function store(): Promise<boolean> {
    let failure = playlistId.value ? 'updateFailed' : 'createFailed'
    try {
      if (!playlistId.value) await create()
      else if (!(await readAnew(playlistId.value))) {
        loseStored()
        toast.showError(t('pages.playlists.editor.deletedMeanwhile'))
        return false
      }
      const id = playlistId.value ?? ''
      failure = 'updateFailed'
      if (!hasSameWords(draft, stored.value)) await storeWords(id)
      if (isNew) failure = 'updateItemsFailed'
      if (hasNewGames.value) await storeGames(id)
      if (isNew) failure = 'coverImageUploadFailed'
      if (cover.hasChanged.value) await cover.store(id)
      return true
    } catch {
      toast.showError(t(`toast.playlist.${failure}`))
      return false
    }
  }

  return {
    draft,
    stored,
    cover,
    playlistId,
    limit,
    lostGames,
    hasNewGames,
    isLoading,
    isDirty,
    isBusy,
    canSave,
    saving,
    load,
    /** Continues with a stored draft. Changes that another window has made since are merged when it is saved. */
    resume(begun: { readonly draft: PlaylistDraft; readonly stored: PlaylistDraft } | undefined) {
      if (!begun?.stored) return
      stored.value = begun.stored
      Object.assign(draft, begun.draft)
    },
    toggle(game: Game) {
      const games = toggleGame(draft.games, game, limit.value)
      if (games) draft.games = games
      else toast.showError(t('toast.playlist.limitReached'))
    },
    /** Returns the playlist's id once everything is stored. */
    async save(): Promise<string | undefined> {
      if (!canSave.value) return undefined
      saving.value = store()
      const isStored = await saving.value
      saving.value = undefined
      void ownPlaylistChanged.trigger()
      if (!isStored) return undefined
      toast.showSuccess(t(`pages.playlists.editor.${isNew ? 'toastCreated' : 'toastSaved'}`))
      return playlistId.value
    },
  }
}
