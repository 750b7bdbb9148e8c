import { createTurns } from '../../shared/turns.ts'
import { cameraTracks } from '../files/camera-tracks.ts'
import type { MediaFolders } from '../files/media-folders.ts'
import { createCloudLedger } from './cloud/cloud-ledger.ts'
import { createClipIndex } from './list/clip-index.ts'
import { createDeletedClips } from './list/deleted-clips.ts'
import { createClipManifests } from './manifests/manifest-store.ts'

/** The files in which the library keeps what it knows of the clips, beside their films. */
export function createClipRecords({
  userData,
  folders,
  accountKey,
  now = Date.now,
}: {
  userData: string
  folders: MediaFolders
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  now?: () => number
}) {
  const turns = createTurns()
  const index = createClipIndex({ userData, folders })
  const ledger = createCloudLedger({ userData, accountKey, now })
  return {
    turns,
    index,
    ledger,
    deleted: createDeletedClips({ index, ledger }),
    manifests: createClipManifests({ userData, folders, turns }),
    cameraTracks: cameraTracks({ userData, folders }),
  }
}
