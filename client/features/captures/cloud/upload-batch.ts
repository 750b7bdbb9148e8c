export interface BatchOptions {
  clips(): readonly { id: string; cloudClipId: string | undefined; vod: boolean }[]
  upload(id: string): Promise<{ ok: boolean; skipped?: boolean; status?: number }>
  /**
   * Decides what a refusal means: only this file failed, there is no room for this one, or no further file can be
   * uploaded at all.
   */
  judge(status: number): Promise<'failure' | 'allowance' | 'stop'>
  onUploaded(id: string): unknown
}

export interface BatchResult {
  uploaded: number
  failed: number
  /** Refused because there was no room. */
  refused: number
}

/** Uploads all items without a copy in the cloud, one after another. */
export async function uploadLocalClipsBatch(options: BatchOptions): Promise<BatchResult> {
  const { clips, upload, judge, onUploaded } = options
  const result = { uploaded: 0, failed: 0, refused: 0 }
  for (const { id } of clips().filter(({ cloudClipId, vod }) => !cloudClipId && !vod)) {
    const { ok, skipped, status } = await upload(id)
    if (ok) {
      result.uploaded += 1
      await onUploaded(id)
    } else if (!skipped) {
      const verdict = status ? await judge(status) : 'failure'
      result[verdict === 'failure' ? 'failed' : 'refused'] += 1
      if (verdict === 'stop') break
    }
  }
  return result
}
