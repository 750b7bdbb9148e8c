/*
 * Runs automatic uploads in sweeps that don't overlap. A sweep gives the host time to find
 * existing copies, reads the local lists again, sends clips and then screenshots through the batch
 * uploader, and sums both results into at most one message. Disposal of the scope, the start of a
 * game or a change of user ends it between files. A sweep begins when the caller invokes the
 * returned function or when a game ends.
 */
import { promiseTimeout } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { isVod, type LibraryItem } from '../../../domain/captures/items.ts'
import type { CloudChoices } from '../../../domain/cloud/cloud-choices.ts'
import { CHANGED_WHILE_SENDING, isStorageFull } from '../../../domain/cloud/index.ts'
import { useInGame } from '../../../domain/captures/in-game.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import { STATUS_NO_ROOM } from './cloud-actions.ts'
import type { CloudCopies } from './cloud-copies.ts'
import type { Uploads } from './uploads.ts'
import { uploadLocalClipsBatch, type BatchResult } from './upload-batch.ts'

/**
 * After 20 seconds the sweep goes on without the host's answer.
 */
const HEAL_PATIENCE_MS = 20_000

interface CloudSweepOptions {
  local: LocalCaptures
  cloud: CloudCopies
  uploads: Pick<Uploads, 'importItem'>
  cloudChoices: CloudChoices
  /** An edit or a post is using the file. */
  isBusy: (id: string) => boolean
}

/**
 * Uploads everything that isn't in the cloud yet, for players who have chosen that, except what others have captured on
 * this PC. Pauses during a game, which needs the connection.
 */
export function useCloudSweep({ local, cloud, uploads, cloudChoices, isBusy }: CloudSweepOptions) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const { choices, mayTellFailure } = cloudChoices
  const isInGame = useInGame()
  let isGone = false
  let isRunning = false
  let isWantedAgain = false
  onScopeDispose(() => (isGone = true))

  async function judge(status: number) {
    if (status !== STATUS_NO_ROOM) return 'failure'
    // The allowance is read again first, so that a full storage ends the batch while a file that
    // is merely too big for the rest doesn't.
    await cloud.refreshAllowance()
    return cloud.allowance.value && isStorageFull(cloud.allowance.value) ? 'stop' : 'allowance'
  }

  function importAll(items: readonly LibraryItem[], mayGoOn: () => boolean): Promise<BatchResult> {
    const byId = new Map(items.map((item) => [item.id, item]))
    return uploadLocalClipsBatch({
      clips: () => items.map((item) => ({ id: item.id, cloudClipId: cloud.linkOf(item), vod: isVod(item) })),
      async upload(id) {
        const item = byId.get(id)
        // Asked anew for each file, so a game that starts midway lets the current upload finish
        // and skips the rest. Skipped files count neither as failed nor as refused.
        const answer = item && mayGoOn() && !isBusy(id) ? await uploads.importItem(item) : undefined
        if (!answer || answer.message === CHANGED_WHILE_SENDING) return { ok: false, skipped: true }
        return answer
      },
      judge,
      onUploaded: cloud.refreshAllowance,
    })
  }

  function report(results: readonly BatchResult[]) {
    const count = (kind: keyof BatchResult) => results.reduce((sum, result) => sum + result[kind], 0)
    const [failed, refused] = [count('failed'), count('refused')]
    const isClean = failed + refused === 0
    if (!isClean && mayTellFailure.value) {
      if (refused > 0) toast.showWarning(t('pages.captures.cloudChoices.sweepAtLimit'))
      else toast.showError(t('pages.captures.cloudChoices.sweepFailed', { failed }, failed))
    }
    // After a sweep with failures, later ones stay silent until a sweep without any allows a
    // message again.
    mayTellFailure.value = isClean
  }

  async function sweep() {
    const userId = cloud.userId.value
    // The user is compared with the one at the start, so that one player's files don't go on
    // uploading for another.
    const isOver = () => isGone || isInGame.value || userId !== cloud.userId.value
    // The host may still be finding out which clips have a copy already.
    await Promise.race([
      getBridge()
        ?.media.awaitCloudHeal()
        .catch(() => {}),
      promiseTimeout(HEAL_PATIENCE_MS),
    ])
    if (isOver()) return
    await local.refreshAll()
    if (local.failed.value) return // the lists may still be those of the player before
    const results = [
      await importAll(
        local.clips.value.filter(({ ofOtherPlayer }) => !ofOtherPlayer),
        () => !isOver() && choices.value.autoImport,
      ),
      await importAll(
        local.screenshots.value.filter(({ filePath, ofOtherPlayer }) => filePath && !ofOtherPlayer),
        () => !isOver() && choices.value.screenshotAutoImport,
      ),
    ]
    if (!isOver()) report(results)
  }

  /** If it is called while it is running, it runs once more afterwards. */
  async function run(): Promise<void> {
    if (isInGame.value) return
    // A call during a sweep sets this, and the call that starts a sweep clears it. Three calls
    // during one sweep therefore lead to a single further run.
    isWantedAgain = isRunning
    if (isRunning || !(choices.value.autoImport || choices.value.screenshotAutoImport)) return
    isRunning = true
    await sweep().finally(() => (isRunning = false))
    if (isWantedAgain && !isGone) await run()
  }
  // Makes up for calls that were turned away during the game.
  watch(isInGame, (isStill) => isStill || void run())
  return run
}
