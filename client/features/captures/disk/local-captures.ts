import { promiseTimeout } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, type ShallowRef } from 'vue'
import type {
  ClipEdit,
  ClipTrim,
  LibraryClip,
  LibrarySummary,
  PendingClip,
  PostGame,
  ScreenshotRecord,
  TrimSection,
  UploadProgress,
} from '../../../../shared/records/library.ts'
import { oneAtATime } from '../../../../shared/turns.ts'
import { getBridge } from '../../../core/build.ts'
import { failureText } from '../../../core/service/http.ts'
import { useRemovals } from './removals.ts'

type Consent = 'undecided' | 'enabled' | 'declined'

/**
 * After each load, waits this many times as long as it took. Otherwise, many changes to a large library would keep it
 * loading all the time.
 */
const REST_PER_READ = 2
/** Only the desktop app has a library. */
const NO_EDIT = { ok: false, message: 'clip not found' } as const

const replaceIn = <Item extends { id: string }>(list: ShallowRef<readonly Item[]>, id: string, item: Item) => {
  list.value = list.value.map((each) => (each.id === id ? item : each))
}

/** Logs a failed request and goes on, so that only its part is missing. */
async function tolerate(load: () => Promise<void>): Promise<boolean> {
  try {
    await load()
    return true
  } catch (error) {
    console.warn('[captures] a part of the library could not be read:', failureText(error))
    return false
  }
}

const edited = async (edit: Promise<ClipEdit> | undefined): Promise<ClipEdit> => (await edit) ?? NO_EDIT
const trimmed = async (trim: Promise<ClipTrim> | undefined): Promise<ClipTrim> => (await trim) ?? NO_EDIT

/**
 * The library that the desktop app keeps on disk: its lists, always current, and everything that can be done with an
 * item. In a browser, the lists stay empty and nothing happens.
 */
export function useLocalCaptures() {
  const media = getBridge()?.media

  const screenshots = shallowRef<readonly ScreenshotRecord[]>([])
  const clips = shallowRef<readonly LibraryClip[]>([])
  /** Captures that are still being made. */
  const pending = shallowRef<readonly PendingClip[]>([])
  /** Whether Kestova may list other programs' clips. */
  const consent = ref<Consent>('undecided')
  /** False until the host has told the player's answer, so that nobody is asked twice. */
  const isConsentKnown = ref(false)
  const summary = shallowRef<LibrarySummary>()
  const captureHotkey = ref('')
  const loading = ref(true)
  const scanning = ref(false)
  /** The last load has failed, so the lists may be incomplete. */
  const failed = ref(false)
  /** The host has searched the folders. Until then, its lists may be empty. */
  const isSearched = ref(false)

  const snipRemovals = useRemovals(screenshots)
  const clipRemovals = useRemovals(clips)

  const refreshScreenshots = oneAtATime(async () => {
    const askedAt = performance.now()
    if (media) screenshots.value = snipRemovals.without(await media.getScreenshots(), askedAt)
  })

  const refreshClips = oneAtATime(async () => {
    if (!media) return
    const askedAt = performance.now()
    const [listed, underWay] = await Promise.all([media.getClips(), media.getPendingClips().catch(() => [])])
    clips.value = clipRemovals.without(listed, askedAt)
    pending.value = underWay
  })

  async function refreshAll() {
    const done = await Promise.all([tolerate(refreshScreenshots), tolerate(refreshClips)])
    failed.value = done.includes(false)
  }

  async function init() {
    if (media) {
      loading.value = true
      const [isScanned] = await Promise.all([
        tolerate(async () => void (summary.value = await media.scan())),
        tolerate(async () => {
          consent.value = await media.getConsent()
          isConsentKnown.value = true
        }),
        tolerate(async () => void (captureHotkey.value = (await media.getCaptureConfig()).hotkeyName)),
        // Shows what the host knows already, while it is still searching the folders.
        refreshAll().then(() => (loading.value = false)),
      ])
      if (isScanned) {
        await refreshAll()
        isSearched.value = true
      }
    }
    loading.value = false
  }

  /** For calls that make the host search folders. Updates the summary and the clips afterwards. */
  async function scanned(
    scan: () => Promise<LibrarySummary | undefined> | undefined,
  ): Promise<LibrarySummary | undefined> {
    if (!media) return undefined
    scanning.value = true
    try {
      const found = await scan()
      summary.value = found ?? summary.value
      await refreshClips()
      return found
    } finally {
      scanning.value = false
    }
  }

  async function replaceClip(id: string, change: Promise<LibraryClip | undefined> | undefined) {
    const clip = await change
    if (clip) replaceIn(clips, id, clip)
    return clip
  }

  async function replaceSnip(id: string, change: Promise<ScreenshotRecord | undefined> | undefined) {
    const snip = await change
    if (snip) replaceIn(screenshots, id, snip)
    return snip
  }

  const followChanges = oneAtATime(async () => {
    const begunAt = performance.now()
    await refreshAll()
    await promiseTimeout((performance.now() - begunAt) * REST_PER_READ)
  })
  const stopListening = media?.onLibraryChanged(() => void followChanges())
  onScopeDispose(() => stopListening?.())

  return {
    isDesktop: media !== undefined,
    screenshots,
    clips,
    pending,
    consent,
    isConsentKnown,
    summary,
    captureHotkey,
    loading,
    scanning,
    failed,
    /** What isn't listed doesn't exist. */
    isComplete: computed(() => isSearched.value && !failed.value),

    init,
    refreshAll,
    refreshClips,
    async enableClips() {
      consent.value = 'enabled'
      return scanned(() => media?.setConsent(true))
    },
    async declineClips() {
      if (!media) return
      consent.value = 'declined'
      summary.value = (await media.setConsent(false)) ?? summary.value
      await refreshClips()
    },
    rescan: () =>
      scanned(async () => {
        const [found] = await Promise.all([media?.scan(), tolerate(refreshScreenshots)])
        failed.value = false
        return found
      }),
    locateClipsFolder: (kind?: string) =>
      scanned(async () => {
        const found = await media?.locateClipsFolder(kind)
        consent.value = (await media?.getConsent()) ?? consent.value
        return found
      }),
    getClipFolders: async (kind?: string) => (await media?.getClipFolders(kind)) ?? [],
    removeClipFolder: (folder: string, kind?: string) => scanned(() => media?.removeClipFolder(folder, kind)),

    /** Use it for deleting many items: the lists then change only a few times a second. */
    whileDeleting: <Answer>(work: () => Promise<Answer>) => snipRemovals.during(() => clipRemovals.during(work)),
    async deleteSnip(id: string): Promise<boolean> {
      const isDeleted = (await media?.deleteScreenshot(id)) ?? false
      if (isDeleted) snipRemovals.remove(id)
      return isDeleted
    },
    async deleteClip(id: string): Promise<boolean> {
      const isDeleted = (await media?.deleteClip(id)) ?? false
      if (isDeleted) clipRemovals.remove(id)
      return isDeleted
    },
    setSnipTitle: (id: string, title: string) => replaceSnip(id, media?.setScreenshotTitle(id, title)),
    setClipTitle: (id: string, title: string) => replaceClip(id, media?.setClipTitle(id, title)),
    /** With `remembered`, new captures of that game get the new name, too. */
    async setSnipGame(id: string, name: string) {
      const change = await media?.setScreenshotGame(id, name)
      if (!change) return undefined
      replaceIn(screenshots, id, change.screenshot)
      return { item: change.screenshot, remembered: change.remembered }
    },
    async setClipGame(id: string, name: string) {
      const change = await media?.setClipGame(id, name)
      if (!change) return undefined
      replaceIn(clips, id, change.clip)
      return { item: change.clip, remembered: change.remembered }
    },
    setClipMuted: (id: string, muted: boolean) => replaceClip(id, media?.setClipMuted(id, muted)),
    trimClip: (id: string, startSec: number, endSec: number) => trimmed(media?.trimClip(id, startSec, endSec)),
    trimClipSections: (id: string, sections: readonly TrimSection[]) => trimmed(media?.trimClipSections(id, sections)),
    revertClip: (id: string) => edited(media?.revertClip(id)),
    setClipMicGain: (id: string, gain: number) => edited(media?.setClipMicGain(id, gain)),
    removeClipCamera: (id: string) => edited(media?.removeClipCamera(id)),
    /** Removes the clip from the list, but keeps its file. */
    async hideClip(id: string): Promise<boolean> {
      const isHidden = (await media?.hideClip(id).catch(() => false)) ?? false
      if (isHidden) clipRemovals.remove(id)
      return isHidden
    },
    reveal: (filePath: string) => void media?.reveal(filePath).catch(() => {}),
    openCaptureFolder: () => void media?.openCaptureFolder().catch(() => {}),

    uploadSnip: (filePath: string, caption: string, game?: PostGame | null, requestKey?: string) =>
      media?.uploadScreenshot(filePath, caption, game, requestKey),
    uploadClip: (
      filePath: string,
      caption: string,
      title?: string | null,
      posterSeconds?: number,
      game?: PostGame | null,
      requestKey?: string,
    ) => media?.uploadClip(filePath, caption, title, posterSeconds, game, requestKey),
    stageClipUpload: (clipId: string) => media?.stageClipUpload(clipId),
    publishStagedClip: (
      uploadId: string,
      caption: string,
      title?: string | null,
      posterSeconds?: number,
      game?: PostGame | null,
      requestKey?: string,
    ) => media?.publishStagedClip(uploadId, caption, title, posterSeconds, game, requestKey),
    abandonStagedClip: (clipId: string, uploadId?: string) =>
      void media?.abandonStagedClip(clipId, uploadId).catch(() => {}),
    uploadClipToCloud: (clipId: string) => media?.uploadClipToCloud(clipId),
    importClipToCloud: (clipId: string) => media?.importClipToCloud(clipId),
    uploadScreenshotToCloud: (snipId: string) => media?.uploadScreenshotToCloud(snipId),
    settleCloudCopy: (clipId: string) => media?.settleCloudCopy(clipId),
    onUploadProgress: (listener: (progress: UploadProgress) => void) => media?.onUploadProgress(listener) ?? (() => {}),
  }
}
export type LocalCaptures = ReturnType<typeof useLocalCaptures>
