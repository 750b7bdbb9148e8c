import { onScopeDispose, reactive } from 'vue'
import type { UploadResult } from '../../../../shared/records/library.ts'
import { STATUS_NO_ROOM } from '../cloud/cloud-actions.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'

/** A clip's file that is being uploaded before its post is written. */
export interface StagedUpload {
  readonly clipId: string
  state: 'staging' | 'staged' | 'failed'
  percent: number
  /** The id for publishing it, once it has been uploaded. */
  uploadId?: string | undefined
  failure?: Pick<UploadResult, 'message' | 'status'>
  ended: Promise<void>
}

/** Uploads clips while their posts are written. */
export function useStagedUploads(local: LocalCaptures) {
  const running = new Set<StagedUpload>()

  onScopeDispose(
    local.onUploadProgress(({ clipId, sent, total }) => {
      for (const upload of running)
        if (upload.clipId === clipId) upload.percent = total > 0 ? Math.round((sent / total) * 100) : 0
    }),
  )

  async function send(upload: StagedUpload) {
    const answer = await Promise.resolve(local.stageClipUpload(upload.clipId)).catch(() => undefined)
    if (answer?.ok && answer.uploadId) {
      // It was cancelled too late for the host to stop it, so the finished upload is deleted.
      if (!running.has(upload)) return local.abandonStagedClip(upload.clipId, answer.uploadId)
      Object.assign(upload, { state: 'staged', percent: 100, uploadId: answer.uploadId })
    } else {
      const { status = 0, message = '' } = answer ?? {}
      const isFull = status === STATUS_NO_ROOM
      const what = isFull ? 'refused for want of storage; not falling back' : 'failed; falling back to direct upload'
      if (running.has(upload)) console.warn(`[captures] clip staging ${what}`, status, message)
      Object.assign(upload, { state: 'failed', failure: { status, message } })
    }
    running.delete(upload)
  }

  return {
    start(clipId: string): StagedUpload {
      const upload: StagedUpload = reactive({ clipId, state: 'staging', percent: 0, ended: Promise.resolve() })
      running.add(upload)
      upload.ended = send(upload)
      return upload
    },
    /** Cancels or deletes an upload that won't be published. */
    abandon(upload: StagedUpload | undefined) {
      if (!upload) return
      running.delete(upload)
      local.abandonStagedClip(upload.clipId, upload.uploadId)
    },
  }
}
