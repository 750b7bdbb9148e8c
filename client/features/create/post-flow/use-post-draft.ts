/*
 * Holds the state of the post dialog: the paged cloud library, the picked clips, the caption and
 * the game. A draft that was left behind is put back first, then the first page of the library is
 * loaded, and picked clips are swapped for their freshly read versions. Selection and order go
 * through the clip rules, and `post` hands the result to the post flow store.
 */
import { computed, ref, shallowRef } from 'vue'
import { createPagedList } from '../../../core/service/paged-list.ts'
import { useBegun } from '../../../core/session/begun.ts'
import { useGameArtResolver } from '../../../domain/games/art/game-art-resolver.ts'
import { normalizeGameName } from '../../../domain/games/game-names.ts'
import { cloudClipGameName, type CloudClip, useCloudClipApi, withoutManifest } from '../../../domain/cloud/index.ts'
import { gameOfPost, type PostDraft, usePostFlowStore } from '../../../domain/posts/post-flow.ts'
import { isListableCloudClip, MAX_CLIPS, moveItem, toggleClipSelection, uniqueGameNames } from './clip-rules.ts'

const PAGE_SIZE = 24

/** The clips in the cloud library, and the post that is made from some of them. */
export function usePostDraft() {
  const flow = usePostFlowStore()
  const cloud = useCloudClipApi()

  const picked = shallowRef<readonly CloudClip[]>([])
  const caption = ref('')
  /** Undefined until the player chooses; null for no game. */
  const chosenGame = ref<string | null>()
  // Writing only records the player's choice. Reading works the name out again from the choice and
  // the picked clips, so it follows changes of the selection.
  const gameName = computed({
    get: () => gameOfPost(picked.value, chosenGame.value),
    set: (name) => (chosenGame.value = name),
  })

  // Gives what is worth keeping, or undefined for nothing. The caption decides: picked clips
  // without any text are not kept as a draft.
  const begun = useBegun<PostDraft>('clips post', () => {
    if (!flow.visible || !caption.value.trim()) return undefined // the dialog stays for its closing animation
    return { clips: picked.value.map(withoutManifest), caption: caption.value, gameName: gameName.value }
  })
  // A draft handed over by the flow store goes first, and the stored one is only taken when there
  // is none.
  const left = flow.restoreDraft ?? begun.take()
  if (left) {
    picked.value = left.clips
    caption.value = left.caption
    chosenGame.value = left.gameName
  }

  const library = createPagedList<CloudClip>({
    async read(page, size) {
      const clips = await cloud.library(page, size, { sort: 'newest' })
      if (!clips) return { status: 'error' }
      // The length is compared before filtering, because a full page with hidden clips would
      // otherwise look like the last one. With a size of 24, page 0 with 24 clips reports 2 pages,
      // and with 10 clips it reports 1. If the last page is exactly full, one more empty page is
      // read.
      const totalPages = clips.length < size ? page + 1 : page + 2 // the service doesn't tell the total
      return { status: 'ok', data: { content: clips.filter(isListableCloudClip), page: { number: page, totalPages } } }
    },
    idOf: ({ cloudClipId }) => cloudClipId,
    size: PAGE_SIZE,
  })

  // Picked clips are included because one from a draft may not be on a page that has been loaded
  // yet.
  const { art, startCoverResolver, reportFailedArt } = useGameArtResolver(() =>
    [...picked.value, ...library.items].flatMap((clip) => cloudClipGameName(clip) ?? []),
  )

  // Loads the next page, too. After each page, picked clips that are now listed are replaced by
  // the listed version, and the others stay as they were.
  async function load() {
    await library.loadMore()
    // A clip from a draft may have been posted since, or have got its picture.
    picked.value = picked.value.map(
      (clip) => library.items.find(({ cloudClipId }) => cloudClipId === clip.cloudClipId) ?? clip,
    )
    startCoverResolver()
  }
  void load()

  return {
    clips: library.items,
    listing: library.state,
    load,
    picked,
    isFull: computed(() => picked.value.length >= MAX_CLIPS),
    toggle(clip: CloudClip) {
      picked.value = toggleClipSelection(picked.value, clip, MAX_CLIPS)
    },
    reorder(from: number, to: number) {
      picked.value = moveItem(picked.value, from, to)
    },
    caption,
    giveUp: begun.forget,
    gameName,
    gameOptions: computed(() => uniqueGameNames(picked.value)),
    artFor: (game: string) => art.value.get(normalizeGameName(game)),
    reportFailedArt,
    // Does nothing once the dialog is closed or while no clip is picked. The caption is sent as
    // typed.
    async post() {
      if (!flow.visible || picked.value.length === 0) return
      await flow.submit({ clips: picked.value, caption: caption.value, gameName: gameName.value })
    },
  }
}
