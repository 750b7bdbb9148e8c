/*
 * Builds the library page out of its parts and hands each one the others it needs. The local
 * library and its cloud copies come first, the view and the viewer build on them, and the edits,
 * cloud actions and composer work on what those show. Watchers then keep the parts in step: a new
 * player, finished uploads, shared clips and a restored connection lead to a refresh. The order of
 * the calls matters, because a part has to exist before it is passed on, and where two need each
 * other, one gets a function that looks the other up later.
 */
import { useEventListener } from '@vueuse/core'
import { computed, onMounted, onScopeDispose, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { onReconnected } from '../../core/service/connection.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { isClip, type LibraryItem } from '../../domain/captures/items.ts'
import { useClipCloudChoices } from '../../domain/cloud/cloud-choices.ts'
import { useGameArtResolver } from '../../domain/games/art/game-art-resolver.ts'
import { keepFramesOf } from '../../domain/library/card/stored-frames.ts'
import { useContentUploadStore } from '../../domain/library/upload/content-upload.ts'
import { onStreamEvent } from '../../domain/notifications/index.ts'
import { useOutbox } from '../../domain/posts/outbox.ts'
import { onCommunitySynced, savedPosterUrls, syncCommunityPacks } from '../../domain/style-packs/community-packs.ts'
import { useInstalledStylePacks } from '../../domain/style-packs/installed-packs.ts'
import { useClipSources } from './disk/clip-sources.ts'
import { useDeletion } from './disk/deletion.ts'
import { useLocalCaptures } from './disk/local-captures.ts'
import { useBulkActions } from './list/bulk-actions.ts'
import { useSelection } from './list/selection.ts'
import { useLibraryView } from './list/use-library-view.ts'
import { useFileEdits } from './editing/file-edits.ts'
import { useItemActions } from './editing/item-actions.ts'
import { useMarkerActions } from './editing/marker-actions.ts'
import { useOpenCaptions } from './editing/open-captions.ts'
import { useOwnCopies } from './editing/own-copies.ts'
import { usePulledClips } from './editing/pulled-clips.ts'
import { useStyling } from './editing/styling.ts'
import { useViewer } from './editing/viewer.ts'
import { useCloudActions } from './cloud/cloud-actions.ts'
import { useCloudCopies } from './cloud/cloud-copies.ts'
import { useCloudSettings } from './cloud/cloud-settings.ts'
import { useCloudSweep } from './cloud/cloud-sweep.ts'
import { useFilesToMove, useMovedFiles } from './cloud/moved-files.ts'
import { pulledForEditKey } from './cloud/stored-ids.ts'
import { usePostComposer } from './posting/post-composer.ts'
import { useSharing } from './posting/sharing.ts'
import { useQuestions } from './dialogs/questions.ts'
import { useEditorExports } from './streams/editor-exports.ts'
import { useSavedSections } from './streams/save-sections.ts'
import { useSocialSearch } from './streams/social-search.ts'
import { useStreams } from './streams/use-streams.ts'
import { useDeepLinks } from './deep-links.ts'

/**
 * Connects the parts of the library. A clip's way leads through their folders: from `disk/` into the `list/`, through
 * `editing/`, to the `cloud/` and by `posting/` to others. Each part only knows what it is given here.
 */
export function useCapturesPage() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const local = useLocalCaptures()
  const cloud = useCloudCopies(local)
  // `cloudSettings` is only declared further down. This works because the function runs later; a
  // call before that declaration would throw.
  const refreshCloud = () => Promise.all([cloud.load(), cloud.refreshAllowance(), cloudSettings.retry()])
  // The lighter way for a page that was away for a while: it catches up on the copies and leaves
  // the allowance alone.
  const catchUp = () => Promise.all([cloud.catchUp(), cloudSettings.retry()])
  const streams = useStreams()
  const templates = useInstalledStylePacks()
  watch(cloud.userId, templates.refresh, { immediate: true })
  // On a new PC, the player's saved templates are installed only now.
  onCommunitySynced(templates.refresh)
  // Only runs for a signed-in player whose saved posters are not known yet. Signing out starts no
  // sync.
  watch(cloud.userId, (userId) => userId && !savedPosterUrls.value && void syncCommunityPacks(), { immediate: true })
  const view = useLibraryView(local, cloud, {
    recordsStreams: () => streams.state.vodImportEnabled,
    // Undefined means that the number is not known yet. A 0 while loading would look like a player
    // without templates.
    templateCount: () => (templates.loading.value ? undefined : templates.ownPacks.value.length),
  })
  const viewer = useViewer(view.selectable)
  const questions = useQuestions()
  const edits = useFileEdits({ local, cloud, viewer, questions })
  const cloudActions = useCloudActions({
    local,
    cloud,
    viewer,
    questions,
    edits,
    // The composer needs the cloud actions and is created after them. The arrow function looks it
    // up only when it is called.
    isPosting: (id) => composer.isComposing(id),
    onSaved: useFilesToMove().add,
  })
  const composer = usePostComposer({ local, cloud, viewer, questions, edits, cloudActions })
  const items = useItemActions({ local, cloud, viewer, edits })
  const copies = useOwnCopies({ local, viewer, questions, edits })
  const markers = useMarkerActions({ local, copies })
  const openCaptions = useOpenCaptions({ edits, copies })
  const styling = useStyling({ edits, copies })
  const askToDelete = useDeletion({ local, cloud, viewer, questions, edits, cloudActions })
  const selection = useSelection(view.selectable)
  const bulk = useBulkActions({ local, cloud, questions, cloudActions, selection, styling })
  const sharing = useSharing(cloudActions)
  const sources = useClipSources(local, viewer)
  const exports = useEditorExports()
  const saveSections = useSavedSections(edits)
  const socialSearch = useSocialSearch(streams)
  const links = useDeepLinks({
    view,
    viewer,
    local,
    cloud,
    // If the item is open, its player takes over the upload. Otherwise, the composer is asked
    // directly.
    post: (item) => (viewer.isOpen(item) ? viewer.player.value?.requestUpload() : composer.request(item)),
  })

  // Waits until the list is complete, so that a partly loaded one is not taken for the whole
  // library here.
  watch([local.clips, local.isComplete], ([clips, isComplete]) => isComplete && void keepFramesOf(clips))

  const gameNames = computed(() => new Set([...local.screenshots.value, ...view.items.value].map(({ game }) => game)))
  const gameArt = useGameArtResolver(() => gameNames.value)
  // The set is built anew whenever the lists change, so watching it would fire even with the same
  // names. The joined text differs only if the names or their order do. It doesn't fire for the
  // first value, which is why the resolver is also started after mounting.
  watch(() => [...gameNames.value].join('\n'), gameArt.startCoverResolver)

  // True while an item is open, being worked on, or the subject of a dialog. Moved files and
  // downloaded clips both rely on it, so a new dialog or task that holds on to an item belongs in
  // this list.
  const isInUse = (id: string) =>
    viewer.item.value?.id === id ||
    edits.isBusy(id) ||
    items.isBurning(id) ||
    cloudActions.isSaving(id) ||
    composer.isComposing(id) ||
    styling.isStyling(id) ||
    sharing.item.value?.id === id ||
    questions.question.value?.itemId === id ||
    (edits.isMicOpen.value && edits.micClip.value?.id === id) ||
    (items.isRenameOpen.value && items.renamed.value?.id === id)
  const cloudChoices = useClipCloudChoices()
  useMovedFiles({ local, cloud, isInUse })
  const sweep = useCloudSweep({
    local,
    cloud,
    uploads: cloudActions,
    cloudChoices,
    // Narrower than `isInUse`: a clip that is merely open in the viewer doesn't count as busy for
    // the sweep.
    isBusy: (id) => edits.isBusy(id) || composer.isComposing(id),
  })
  const cloudSettings = useCloudSettings({
    cloud,
    cloudChoices,
    captureCount: () => local.clips.value.length + local.screenshots.value.length,
    sweep,
  })
  const pulled = usePulledClips({
    // A function, because the key depends on the player and has to follow a change of account.
    storageKey: () => pulledForEditKey(cloud.userId.value),
    clips: local.clips,
    isListed: () => local.isComplete.value,
    refresh: local.refreshClips,
    deleteClip: local.deleteClip,
    isInUse,
    onDropped: refreshCloud,
  })

  /** Edits need a file. A clip that is only in the cloud is downloaded first, and replaces the one in the viewer. */
  async function withFile(item: LibraryItem, edit: (clip: LibraryClip) => unknown) {
    // Screenshots are left alone, and so is a clip that is already being downloaded. A second
    // click therefore starts nothing.
    if (!isClip(item) || pulled.isPulling(item)) return
    if (!item.filePath) toast.showInfo(t('pages.captures.pull.started'))
    const isDone = await pulled.withLocal(item, (clip) => {
      // A different object means that the clip now has a local copy. The viewer changes to it
      // before the edit begins, but only if the player is still looking at the same item.
      if (clip !== item && viewer.isOpen(item)) viewer.open(clip)
      return edit(clip)
    })
    if (!isDone) toast.showError(t('pages.captures.pull.failed'))
  }

  // A selection belongs to the tab in which it was made.
  watch(view.tab, selection.exit)
  // Fires once the tab is open and the consent is known, whichever comes last, and again when the
  // player returns to the tab.
  watch(
    () => view.tab.value === 'clips' && local.isConsentKnown.value,
    (isAtClips) => isAtClips && sources.greet(),
  )
  watch([view.tab, view.game, view.experience, view.search, view.source, view.sort], () => window.scrollTo({ top: 0 }))
  useEventListener(document, 'visibilitychange', () => {
    // The event also fires when the page is hidden, and then there is nothing to catch up on.
    if (document.visibilityState === 'visible') catchUp()
  })
  onReconnected(catchUp)
  const uploads = useContentUploadStore()
  watch(
    () => uploads.landed,
    async () => {
      // The new copies have to be loaded before the late ones are shown, or they would still be
      // missing.
      await refreshCloud()
      cloud.showLate() // the player waits for them
    },
  )
  // Registering returns the function that ends it, so listening stops together with the page.
  onScopeDispose(onStreamEvent('CLIP_SHARED', refreshCloud))
  const outbox = useOutbox()
  watch(
    () => outbox.posted,
    ({ length }) => length > 0 && refreshCloud(),
  )

  // The local library has to be loaded first. The links are given that library to work with, and
  // the cloud settings count its captures, which would be too few before.
  onMounted(async () => {
    await local.init()
    links.start()
    cloudSettings.start()
    gameArt.startCoverResolver()
  })

  return {
    local,
    cloud,
    view,
    viewer,
    questions,
    edits,
    cloudActions,
    cloudSettings,
    composer,
    items,
    markers,
    openCaptions,
    styling,
    templates,
    askToDelete,
    selection,
    sharing,
    bulk,
    sources,
    gameArt,
    streams,
    exports,
    saveSections,
    socialSearch,
    pulled,
    withFile,
    /** Whether the item was uploaded since the player signed in. */
    isFresh: (item: LibraryItem) => uploads.fresh.has(cloud.linkOf(item) ?? ''),
  }
}

/**
 * Derived from the returned object, so a part added there is known to all users of the type.
 */
export type CapturesPage = ReturnType<typeof useCapturesPage>
