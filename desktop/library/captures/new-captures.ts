import { defined } from '../../../shared/defined.ts'
import { fingerprint } from '../../files/file-print.ts'
import type { ServiceApi } from '../../service/service-api.ts'
import { createExperienceNames } from '../cloud/experience-names.ts'
import type { LibraryCore } from '../library-core.ts'
import type { CaptureWitnesses } from './capture-intake.ts'
import { createFinishCapture } from './finish-capture.ts'

/** What the library itself does for a new capture. */
export type NewCaptures = Required<
  Pick<CaptureWitnesses, 'currentPlayer' | 'finalize' | 'nameGame' | 'describeClip' | 'resolveUgc' | 'onClipWritten'>
>

export function createNewCaptures(
  core: Pick<LibraryCore, 'accountKey' | 'ffmpegPath' | 'folders' | 'index' | 'manifests' | 'written'>,
  service: ServiceApi,
): NewCaptures {
  const { index, manifests } = core
  return {
    currentPlayer: core.accountKey,
    finalize: createFinishCapture(core),
    nameGame: index.patch,
    async describeClip(clipPath, { tracksOwed, ...entry }, manifest) {
      const file = fingerprint(clipPath) // so that its entry finds it even if it is moved later
      const { title = entry.title } = index.read(clipPath) ?? {} // the player may have named it already
      const known = { ...entry, title, file, tracksOwed: tracksOwed && defined({ ...tracksOwed, file }) }
      await Promise.all([index.patch(clipPath, known), manifests.write(clipPath, manifest)])
    },
    resolveUgc: createExperienceNames(service),
    onClipWritten: core.written,
  }
}
