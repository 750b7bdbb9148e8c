import { rm } from 'node:fs/promises'
import { dirname, parse } from 'node:path'
import { patched } from '../../../shared/defined.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { RenderedSuffix } from '../../../shared/rendered-names.ts'
import { clipName } from '../../files/media-folders.ts'
import { copyBytes } from '../../files/move-file.ts'
import { fittingName } from '../../files/name-length.ts'
import { workFileOf } from '../../files/video-names.ts'
import type { LibraryCore } from '../library-core.ts'
import { withCameraTrack } from '../manifests/cut-manifest.ts'
import type { ClipRewrites } from '../rewrites/clip-rewrites.ts'
import { withOwnCamera } from './camera-copies.ts'
import type { AddedClip, NewClips } from './new-clips.ts'
import type { RenderedClips } from './rendered-clips.ts'
import { versionEntry } from './version-entry.ts'

/** A clip that was dressed in a template, in files that the library takes over. */
interface StyledRender {
  file: string
  /** The source's, with the captions of the render. */
  manifest: ClipManifest
  /** The camera is part of the picture. */
  showsCamera: boolean
  /** The same without its captions, when it has some. */
  uncaptioned?: string | undefined
  /** That one becomes a clip of its own, too. */
  keepsUncaptioned?: boolean | undefined
}

/** Clips in templates, beside those that they were made from. */
export interface StyledCopies {
  /** Where the next styled version of a clip will be. */
  styledPathFor(clip: LibraryClip): string
  /** Lists a render beside its clip. Nothing when it could not be put there; its files are gone then. */
  addStyledClip(clip: LibraryClip, render: StyledRender): Promise<AddedClip | undefined>
}

/** The media tool cannot write the picture of clips into every kind of file. */
const KEPT_ENDING = /^\.(?:mp4|mkv|mov)$/i

export function createStyledCopies(
  core: Pick<LibraryCore, 'cameraTracks' | 'folders' | 'index' | 'manifests'>,
  { adoptOriginal, withSoundOf }: Pick<RenderedClips, 'adoptOriginal' | 'withSoundOf'>,
  { reprobeMicTrack }: Pick<ClipRewrites, 'reprobeMicTrack'>,
  newClips: Pick<NewClips, 'add' | 'freePath'>,
): StyledCopies {
  const { cameraTracks, folders, index, manifests } = core

  function pathFor({ filePath }: LibraryClip, suffix: RenderedSuffix) {
    const { name, ext } = parse(filePath)
    const ending = KEPT_ENDING.test(ext) ? ext : '.mp4'
    return newClips.freePath(dirname(filePath), fittingName(name, suffix + ending))
  }

  async function add(
    clip: LibraryClip,
    suffix: RenderedSuffix,
    { file, manifest, showsCamera, uncaptioned }: StyledRender,
  ): Promise<AddedClip | undefined> {
    const path = pathFor(clip, suffix)
    const name = clipName(folders, path)
    const plain = patched(manifest, { captionsBurnedIn: undefined, facecamBurnedIn: undefined })
    const sounding = await withSoundOf(clip, uncaptioned ?? file)
    const original = sounding ?? uncaptioned
    try {
      return await newClips.add({ name, stem: '', workFile: file }, versionEntry(index, clip), async () => {
        const own = showsCamera ? withCameraTrack(plain, () => undefined) : withOwnCamera(plain, path, cameraTracks)
        await manifests.write(path, await own)
        await reprobeMicTrack(path)
        const isKept = original && (await adoptOriginal(path, original, sounding !== undefined))
        // Without the version without captions, the captions would be drawn a second time over the first.
        if (uncaptioned) await manifests.patch(path, isKept ? { captionsBurnedIn: true } : { captions: [] })
      })
    } finally {
      await Promise.all([sounding, uncaptioned].map((each) => each && rm(each, { force: true })))
    }
  }

  async function addUncaptioned(clip: LibraryClip, render: StyledRender, uncaptioned: string) {
    const file = workFileOf(uncaptioned, '.kept')
    try {
      await copyBytes(uncaptioned, file)
      await add(clip, '-styled-uncaptioned', { ...render, file, uncaptioned: undefined })
    } catch (error) {
      console.warn('[overlays] could not keep the render without captions', error)
      await rm(file, { force: true })
    }
  }

  return {
    styledPathFor: (clip) => pathFor(clip, '-styled'),
    async addStyledClip(clip, render) {
      const { uncaptioned, keepsUncaptioned } = render
      if (uncaptioned && keepsUncaptioned) await addUncaptioned(clip, render, uncaptioned)
      return add(clip, '-styled', render)
    },
  }
}
