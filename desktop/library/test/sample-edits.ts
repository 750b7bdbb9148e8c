/*
 * Holds a table of edits by name, for tests that run them all or pick one. An entry's prepare, if
 * it has one, must finish before run starts, because it creates what the edit needs, such as a
 * manifest or an earlier trim. The crashing program calls run alone and counts the disk changes
 * from there, so preparation belongs in prepare and not in run.
 */
import { copyFile, mkdir, rename } from 'node:fs/promises'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { ClipLibrary } from '../clip-library.ts'
import type { Player } from './library-fixture.ts'

interface SampleEdit {
  /** Brings the clip into the state in which the edit finds it. */
  prepare?: (library: ClipLibrary, clip: LibraryClip, player: Player) => Promise<unknown>
  run: (library: ClipLibrary, clip: LibraryClip, player: Player) => Promise<unknown>
}

/**
 * Works on a copy, so that burned.mp4 in the player's home remains for another edit. That file
 * must have been made before, or copyFile rejects.
 */
async function burnedFile(player: Player) {
  const burned = player.clip('burned.trimming.mp4')
  await copyFile(player.at('burned.mp4'), burned)
  return burned
}

/** Makes the clip one of Kestova's own captures, with the microphone on a stream of its own. */
async function describeCapture({ filePath }: LibraryClip, { records: { manifests } }: Player) {
  // Seeding gives a manifest marked as seeded; the mark is taken off before it is written back.
  // Stream 2 is the third one, after picture and mix, so the clip must have been made with two
  // audio streams.
  const manifest = await manifests.seed(filePath, { capturedAt: '', durationSec: 2 })
  if (!manifest) throw new Error('no manifest')
  const { seeded: _, ...capture } = manifest.capture
  await manifests.write(filePath, { ...manifest, capture, tracks: { micStreamIndex: 2 } })
}

/** One of each kind of edit that rewrites a clip's file, and what players do to it in the file manager. */
export const edits = {
  trim: { run: (library, { id }) => library.trimClip(id, 0.5, 1.5) },
  mute: {
    prepare: (_library, clip, player) => describeCapture(clip, player),
    run: (library, { id }) => library.setClipMuted(id, true),
  },
  unmute: {
    // Mutes through the library itself, so that the unmuting finds what a real mute leaves behind.
    async prepare(library, clip, player) {
      await describeCapture(clip, player)
      await library.setClipMuted(clip.id, true)
    },
    run: (library, { id }) => library.setClipMuted(id, false),
  },
  gain: {
    prepare: (_library, clip, player) => describeCapture(clip, player),
    run: (library, { id }) => library.setClipMicGain(id, 0.5),
  },
  cameraBurn: {
    async run(library, { filePath }, player) {
      const layout = { corner: 'top-left', widthPercent: 0.2, marginPercent: 0.02 } as const
      return library.replaceClipWithCameraBurn(filePath, await burnedFile(player), layout)
    },
  },
  cameraForGood: {
    // A copy of the clip plays the camera's track. The manifest is seeded first so that the patch
    // has one to add the track to. mkdir is not recursive and fails if the folder is there
    // already, so this needs a fresh player.
    async prepare(_library, { filePath }, { records: { cameraTracks, manifests } }) {
      const file = cameraTracks.pathFor(filePath)
      await mkdir(cameraTracks.folder)
      await copyFile(filePath, file)
      await manifests.seed(filePath, { capturedAt: '', durationSec: 2 })
      await manifests.patch(filePath, { tracks: { facecam: { file, offsetSec: 0 } } })
    },
    run: async (library, { filePath }, player) => library.replaceClipForGood(filePath, await burnedFile(player)),
  },
  revert: {
    prepare: (library, { id }) => library.trimClip(id, 0.5, 1.5),
    run: (library, { id }) => library.revertClip(id),
  },
  move: {
    // Gives the clip a camera track, a trim and a mute, so that the move has to keep more than the
    // video itself together.
    async prepare(library, { id, filePath }, { records: { cameraTracks, manifests } }) {
      const file = cameraTracks.pathFor(filePath)
      await mkdir(cameraTracks.folder)
      await copyFile(filePath, file)
      await manifests.seed(filePath, { capturedAt: '', durationSec: 2 })
      await manifests.patch(filePath, { tracks: { facecam: { file, offsetSec: 0 } } })
      await library.trimClip(id, 0.5, 1.5)
      await library.setClipMuted(id, true)
    },
    // Renames behind the library's back, as a file manager would; the scan is then its chance to
    // notice.
    async run(library, { filePath }, player) {
      await mkdir(player.clip('Best'))
      await rename(filePath, player.clip('Best/moved.mp4'))
      await library.scan()
    },
  },
} satisfies Record<string, SampleEdit>

export type EditName = keyof typeof edits
/**
 * Object.hasOwn turns down inherited names such as "toString", which the in operator would accept.
 */
export const isEditName = (name: string): name is EditName => Object.hasOwn(edits, name)
