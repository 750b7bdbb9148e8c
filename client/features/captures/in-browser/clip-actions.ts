/*
 * Carries out what the player does with a cloud clip: pinning, removing, trimming, exporting and
 * refreshing it after a post. Each action calls the service or the phone export, then brings the
 * viewer, the list or the counts up to date, or shows a message. Pinning, trimming and exporting
 * each have a ref with the id of the clip in progress, which also blocks a second call of the same
 * action.
 */
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { beginAttempt } from '../../../core/session/attempts.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useCloudClipApi, type CloudClip, type CloudTrimFailure } from '../../../domain/cloud/index.ts'
import type { ClipSheets } from './clip-sheets.ts'
import { exportClipOnPhone } from './export-clip.ts'
import type { OpenedClip } from './opened-clip.ts'
import type { CloudLibrary } from './use-cloud-library.ts'

/**
 * Text keys for refusals that get their own warning. 'error' is left out because trim answers it
 * with a general error message.
 */
const trimFailures: Readonly<Record<Exclude<CloudTrimFailure, 'error'>, string>> = {
  'out-of-storage': 'outOfStorage',
  'bad-range': 'badRange',
  'not-ready': 'notReady',
  'not-yours': 'notYours',
  'too-many': 'tooMany',
}

/** The actions for a clip in the cloud. Longer ones run for one clip at a time. */
export function useClipActions(library: CloudLibrary, viewer: OpenedClip, sheets: ClipSheets) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useCloudClipApi()
  const pinningId = ref<string>()
  const trimmingId = ref<string>()
  const exportingId = ref<string>()

  return {
    pinningId,
    trimmingId,
    exportingId,

    async togglePin({ cloudClipId, pinned }: CloudClip) {
      // The lock covers all clips, not just this one: while one is being pinned, a call for
      // another does nothing.
      if (pinningId.value) return
      pinningId.value = cloudClipId
      const record = await api.setPinned(cloudClipId, !pinned)
      pinningId.value = undefined
      if (record) viewer.update(record)
      else toast.showError(t('pages.captures.cloudPinFailed'))
    },

    async remove({ cloudClipId }: CloudClip) {
      // The viewer closes before the request is made, so it doesn't go on showing a clip that is
      // being removed.
      if (viewer.clip.value?.cloudClipId === cloudClipId) viewer.close()
      if (await library.list.discard(cloudClipId, api.remove(cloudClipId))) await library.counts.refresh()
      else toast.showError(t('pages.captures.cloudRemoveFailed'))
    },

    async trim({ cloudClipId }: CloudClip, startSeconds: number, endSeconds: number) {
      if (trimmingId.value) return
      trimmingId.value = cloudClipId
      const attempt = beginAttempt(`part ${startSeconds}-${endSeconds} of clip ${cloudClipId}`, {})
      const { status } = await api.trim(cloudClipId, startSeconds, endSeconds, attempt.requestKey)
      // Only an accepted trim ends the attempt. After any other status it is left open, with its
      // request key.
      if (status === 'accepted') attempt.end()
      trimmingId.value = undefined
      if (status === 'error') return toast.showError(t('pages.content.trim.failed'))
      // Both failure branches return before the sheets close, so the player can choose another
      // range and try again.
      if (status !== 'accepted') return toast.showWarning(t(`pages.content.trim.${trimFailures[status]}`))
      toast.showSuccess(t('pages.content.trim.started'))
      sheets.close()
      viewer.close()
      await library.refresh()
    },

    async exportFile({ cloudClipId, clipUrl, title }: CloudClip) {
      if (exportingId.value) return
      exportingId.value = cloudClipId
      const outcome = await exportClipOnPhone(clipUrl, title)
      exportingId.value = undefined
      // A cancelled share sheet is no failure and shows nothing.
      if (outcome === 'failed') toast.showError(t('pages.content.share.exportFailed'))
    },

    async onPosted({ cloudClipId }: CloudClip) {
      const record = await api.get(cloudClipId)
      // Without a record the viewer keeps what it shows.
      if (record) viewer.update(record)
    },
  }
}
export type ClipActions = ReturnType<typeof useClipActions>
