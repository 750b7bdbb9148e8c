/*
 * Joins the parts that look after recordings into the one set of handlers that the page calls.
 * Many calls go straight to the index, the search or the edits. The rest need several parts in a
 * fixed order, above all deleting, where running work has to end before the files go.
 */
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { vod, VodSettings } from '../../../shared/bridge/vod.ts'
import type { VodRecord } from '../../../shared/records/vod.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { SocialScanQueue } from '../social/scan-queue.ts'
import type { FoundRecordings } from './found-recordings.ts'
import type { RecordingImport } from './recording-import.ts'
import type { TwitchImports } from '../twitch/twitch-imports.ts'
import type { VodCoordinator } from './vod-coordinator.ts'
import { createVodEdits } from './vod-edits.ts'
import type { VodIndex } from './vod-index.ts'
import { deleteVod, expiredVods, vodStorage } from './vod-storage.ts'

/** Answers the page about the player's recordings. */
export function createVodHandlers(options: {
  index: VodIndex
  importer: RecordingImport
  found: FoundRecordings
  coordinator: Pick<VodCoordinator, 'scanFolder' | 'prune'>
  twitchImports: TwitchImports
  socialScans: Pick<SocialScanQueue, 'scan' | 'forget'> & { localBytes(): number | null }
  settings: { vodSettings(): VodSettings; setVodSettings(patch: unknown): Promise<VodSettings> }
  /** Ends cuts and exports of a recording that is to go. */
  endWorkOn: (vod: VodRecord) => Promise<void>
  refreshLibrary: () => void
  notify: (text: string) => void
  texts: () => Pick<SystemTexts, 'streams'>
}): Handlers<typeof vod> {
  const {
    index,
    importer,
    found,
    coordinator,
    twitchImports,
    socialScans,
    settings,
    endWorkOn,
    refreshLibrary,
    notify,
    texts,
  } = options

  return {
    ...createVodEdits({ index, refreshLibrary }),
    list: index.list,
    foundRecordings: found.offered,
    importFound: found.importFound,
    dismissFound: found.dismiss,
    scanFolder: coordinator.scanFolder,
    storageUsage: () => vodStorage(index.list()),
    // The period comes from the page and isn't stored, so this tells how much would expire under a
    // setting before it is chosen.
    expiredUsage: (keep) => vodStorage(expiredVods(index.list(), keep, Date.now())),
    getSettings: settings.vodSettings,
    async setSettings(patch) {
      const kept = await settings.setVodSettings(patch)
      // Pruning reads the settings itself, so the new ones have to be stored first.
      await coordinator.prune()
      refreshLibrary()
      return kept
    },
    async deleteVod(id) {
      const vod = index.get(id)
      if (!vod) return index.list()
      await twitchImports.dismiss(id)
      // Work that still uses the files has to end before they are deleted.
      await Promise.all([importer.cancel(id), socialScans.forget(id), endWorkOn(vod)])
      // Its files may have changed until now.
      if (!(await deleteVod(index, index.get(id) ?? vod))) {
        notify(texts().streams.notDeleted)
        // The record was read before the import was cancelled, so its state tells whether one was
        // under way. As the files are still there, that import is started again, without waiting
        // for it.
        if (vod.state === 'processing') void importer.retry(id)
      }
      refreshLibrary()
      return index.list()
    },
    async retry(id) {
      // The importer gets its turn only if the Twitch imports haven't taken up the retry.
      if (!(await twitchImports.retry(id))) await importer.retry(id)
    },
    async dismissTwitchImport(id) {
      await twitchImports.dismiss(id)
      return index.list()
    },
    findSocialMoments: socialScans.scan,
    socialScanMode() {
      const { socialScanMode = null } = settings.vodSettings()
      // A local scan without a known size counts as no choice, and the page gets null. A size of 0
      // would keep the mode, as only null is tested for.
      return socialScanMode === 'local' && socialScans.localBytes() === null ? null : socialScanMode
    },
    localScanBytes: socialScans.localBytes,
  }
}
