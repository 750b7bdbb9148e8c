import type { LibraryClip, UploadResult } from '../../../shared/records/library.ts'
import { failed } from '../../service/service-api.ts'
import type { LibraryCore } from '../library-core.ts'
import { fileChangedSince } from './cloud-ledger.ts'

/** Cloud copies that are older than their clips, and the uploads that bring them up to date. */
export interface OwedCopies {
  /** Sends all of them, one after another, also those that become outdated meanwhile. */
  replaceAll(): Promise<void>
  /** Brings one clip's copy up to date; fails while it is not. */
  replaceOne(clip: LibraryClip): Promise<UploadResult>
  /** Whether the clip's copy is older than its file. Notices changes made by other programs. */
  isOwed(clip: LibraryClip): Promise<boolean>
}

export function createOwedCopies(
  { clips, ledger }: Pick<LibraryCore, 'clips' | 'ledger'>,
  upload: (clipId: string) => Promise<UploadResult>,
): OwedCopies {
  let pass: { paths: Set<string>; ended: Promise<void> } | undefined

  async function replace({ id, filePath }: LibraryClip) {
    if (ledger.linkOf(filePath)?.staleSince !== undefined) await upload(id)
  }

  async function runPass(paths: Set<string>) {
    const tried = new Map<string, number | undefined>()
    for (;;) {
      const owed = ledger.staleLinks().filter(({ path, staleSince }) => tried.get(path) !== staleSince)
      if (owed.length === 0) return
      for (const { path } of owed) paths.add(path)
      for (const { path } of owed) {
        tried.set(path, ledger.linkOf(path)?.staleSince)
        const clip = clips.findByPath(path)
        if (clip) await replace(clip)
      }
    }
  }

  return {
    async replaceAll() {
      const paths = pass?.paths ?? new Set<string>()
      pass ??= { paths, ended: runPass(paths).finally(() => (pass = undefined)) }
      await pass.ended
    },
    async replaceOne(clip) {
      const { id, filePath } = clip
      if (pass?.paths.has(filePath)) await pass.ended
      await replace(clip)
      const { cloudClipId } = clips.find(id) ?? {}
      const isDone = cloudClipId !== undefined && ledger.linkOf(filePath)?.staleSince === undefined
      return isDone ? { ok: true, status: 200, cloudClipId } : failed('replacement still owed')
    },
    async isOwed({ filePath }) {
      const link = ledger.linkOf(filePath)
      if (!link) return false
      if (link.staleSince === undefined && fileChangedSince(filePath, link)) await ledger.markStale(filePath)
      return ledger.linkOf(filePath)?.staleSince !== undefined
    },
  }
}
