import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { patched } from '../../../shared/defined.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { clipName } from '../../files/media-folders.ts'
import { captionedCopyPath } from '../../media/captions/caption-files.ts'
import type { LibraryCore } from '../library-core.ts'
import { withCameraTrack } from '../manifests/cut-manifest.ts'
import type { ClipRewrites } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { manifestOfOriginal } from './back-in-original.ts'
import { withOwnCamera } from './camera-copies.ts'
import type { NewClips } from './new-clips.ts'
import type { RenderedClips } from './rendered-clips.ts'
import { versionEntry } from './version-entry.ts'

/** Versions of clips that have their captions in the picture, beside the clips themselves. */
export interface CaptionedCopies {
  /**
   * Lists a rendered file as the captioned version of a clip, in place of an earlier one. `manifest` is the clip's as it
   * was rendered. Answers where the version is; nothing when it could not be put there, and the file is then gone.
   * Throws when a muted clip's sound cannot be kept for it.
   */
  addCaptionedCopy(clip: LibraryClip, burnedFile: string, manifest: ClipManifest): Promise<string | undefined>
}

export function createCaptionedCopies(
  core: Pick<LibraryCore, 'cameraTracks' | 'clips' | 'folders' | 'index' | 'manifests' | 'written'>,
  originals: Pick<KeptOriginals, 'pathFor'>,
  { adoptOriginal, withSoundOf }: Pick<RenderedClips, 'adoptOriginal' | 'withSoundOf'>,
  rewrites: Pick<ClipRewrites, 'rewrite' | 'reprobeMicTrack'>,
  newClips: Pick<NewClips, 'add'>,
): CaptionedCopies {
  const { cameraTracks, clips, folders, index, manifests } = core

  /** The camera's recording is of no use to a copy that shows the camera already. */
  async function manifestFor(path: string, source: ClipManifest) {
    const manifest = patched(source, { captions: [], captionsBurnedIn: undefined })
    return source.facecamBurnedIn
      ? withCameraTrack(manifest, () => undefined)
      : withOwnCamera(manifest, path, cameraTracks)
  }

  async function replaceEarlier(earlier: LibraryClip, burnedFile: string, clip: LibraryClip, manifest: ClipManifest) {
    const { ok } = await rewrites.rewrite(earlier, {
      make: async () => burnedFile,
      keep: 'nothing',
      change(facts) {
        // Captions that were written on the earlier version aren't in the new picture, so they are kept.
        const { captions = [] } = manifestOfOriginal(facts, undefined) ?? {}
        return { markers: clip.markers ?? [], manifest: { ...manifest, captions }, muted: clip.muted === true }
      },
      failure: 'could not replace the captioned version',
    })
    // The original belongs to the earlier version, which is replaced.
    await rm(ok ? originals.pathFor(earlier.filePath) : burnedFile, { force: true })
    return ok
  }

  return {
    async addCaptionedCopy(clip, burnedFile, source) {
      const path = captionedCopyPath(clip.filePath)
      const manifest = await manifestFor(path, source)
      const sounding = await withSoundOf(clip, burnedFile)
      const keepSound = async () => sounding && adoptOriginal(path, sounding, true)
      try {
        if (existsSync(path) && !clips.findByPath(path)) await core.written()
        const earlier = clips.findByPath(path)
        if (earlier) {
          if (!(await replaceEarlier(earlier, burnedFile, clip, manifest))) return undefined
          if (await keepSound()) await core.written()
          return path
        }
        const file = { name: clipName(folders, path), stem: '', workFile: burnedFile }
        const added = await newClips.add(file, versionEntry(index, clip), async () => {
          await manifests.write(path, manifest)
          await rewrites.reprobeMicTrack(path)
          await keepSound()
        })
        return added?.path
      } finally {
        if (sounding) await rm(sounding, { force: true })
      }
    },
  }
}
