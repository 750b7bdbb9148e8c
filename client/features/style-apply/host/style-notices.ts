/*
 * Turns the ends of style jobs, of their cloud copies and of whole batches into toasts and system
 * notices. Each of these handlers goes through `written`, so its texts are loaded before it runs.
 * A click on a notice leads back to the clip's job. The subscriptions last as long as the scope
 * that called this.
 */
import { onScopeDispose } from 'vue'
import { useI18n } from 'vue-i18n'
import { getBridge } from '../../../core/build.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { type StyleBatchTotals, useStyleBatches } from '../../../domain/style-packs/apply/apply-batch.ts'
import { type StyleApplyJob, useStyleApplyJobs } from '../../../domain/style-packs/apply/apply-jobs.ts'
import { loadTexts } from '../../../i18n/index.ts'

/**
 * Maps the reasons to the last part of their text keys, which are in camel case.
 */
const SKIPPED_CAPTIONS = { 'no-speech': 'noSpeech', 'no-mic': 'noMic', failed: 'failed' }

/** Loads the texts before the first message. */
const written =
  <Args extends unknown[]>(tell: (...args: Args) => void) =>
  async (...args: Args) => {
    // `tell` translates as soon as it runs, so without this wait the messages could lack their
    // texts.
    await loadTexts('pages.captures', 'pages.captures.stylePacks')
    tell(...args)
  }

/**
 * Tells the player when a clip is done or has failed: in the window, or by a notice of the system if the player is
 * elsewhere.
 */
export function useStyleNotices() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const overlays = getBridge()?.overlays
  const { jobs, open, onEnded, onCloudSettled } = useStyleApplyJobs()
  const text = (name: string, clipName: string) => t(`pages.captures.stylePacks.apply.${name}`, { name: clipName })
  // A notice that can't be shown is dropped, so it never disturbs the job that it reports.
  const announce = (clipId: string, title: string, body: string) =>
    void overlays?.announce({ clipId, title, body }).catch(() => {})

  function tellEnd({ clipId, clipName, phase, quiet, captionsSkipped }: StyleApplyJob, isOpen: boolean) {
    const isDone = phase === 'done'
    const body = text(isDone ? 'ended.doneBody' : 'ended.failedBody', clipName)
    // No toasts while this job is open. Otherwise a failure is shown even for a quiet job, while
    // success isn't. Skipped captions add a warning of their own.
    if (!isOpen) {
      if (!isDone) toast.showError(body)
      else if (!quiet) toast.showSuccess(body)
      if (captionsSkipped) {
        toast.showWarning(text(`captionsSkipped.${SKIPPED_CAPTIONS[captionsSkipped]}`, clipName))
      }
    }
    // Sent whether or not the job is open, but not for a quiet one, even if it failed.
    if (!quiet) announce(clipId, text(isDone ? 'ended.doneTitle' : 'ended.failedTitle', clipName), body)
  }

  function tellCloud({ cloud, clipName }: StyleApplyJob) {
    // Other cloud states need no message.
    if (cloud === 'full' || cloud === 'failed') toast.showError(text(`cloud.${cloud}`, clipName))
  }

  function tellBatch({ total, styled, failed, soundsSkipped }: StyleBatchTotals) {
    if (soundsSkipped) toast.showWarning(t(`pages.captures.stylePacks.apply.soundsSkipped.${soundsSkipped}`))
    // With 3 of 5 clips styled and 2 failed, the text names 3 and 5, and is shown as an error.
    // Without failures, the last argument picks the plural form.
    const summary =
      failed > 0
        ? t('pages.captures.bulk.styleSome', { made: styled, total })
        : t('pages.captures.bulk.styleFinished', { count: styled }, styled)
    if (failed > 0) toast.showError(summary)
    else toast.showSuccess(summary)
    announce('', t('pages.captures.bulk.styleEndedTitle'), summary)
  }

  const stops = [
    onEnded(({ job, isOpen }) => written(tellEnd)(job, isOpen)).off,
    onCloudSettled(written(tellCloud)).off,
    useStyleBatches().onEnded(written(tellBatch)).off,
    overlays?.onAnnounceClicked((clipId) => {
      // The job may no longer be listed, in which case the click does nothing.
      const job = jobs.get(clipId)
      if (job) open(clipId, job.clipName)
    }),
  ]
  // Without a bridge the last entry is undefined, hence the optional call.
  onScopeDispose(() => stops.forEach((stop) => stop?.()))
}
