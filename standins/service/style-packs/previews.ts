/*
 * Makes the film and the poster of a template version on a sample clip, when their path is asked
 * for. whenMade takes the path apart and starts the matching maker. A poster is a frame of the
 * film, so makePoster first calls whenMade for the film.
 */
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { validateStylePack } from '../../../shared/style-packs/pack.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'
import { gameNameOf } from '../media/sample-films.ts'
import type { People } from '../people/people.ts'
import type { Renders } from '../renders/renders.ts'
import { makeTemplateFilm } from '../renders/template-film.ts'
import { demoClips, lengthOf, momentsIn, POSTER_AT_SEC } from './demo-clips.ts'
import type { PackVersion } from './records.ts'

export const previewFile = ({ versionId }: Pick<PackVersion, 'versionId'>, demoClipId: string, ending: 'mp4' | 'jpg') =>
  `style-previews/${versionId}/${demoClipId}.${ending}`

/**
 * Must accept what previewFile builds. The ids can't contain dots or slashes.
 */
const PREVIEW_FILE = /^style-previews\/([\w-]+)\/([\w-]+)\.(mp4|jpg)$/

interface PreviewsOptions {
  files: Files
  tool: MediaTool
  renders: Renders
  people: People
  /** Resolves when a sample video exists. */
  whenFilmMade: (file: string) => Promise<void>
  findVersion: (versionId: string) => { version: PackVersion; ownerId: string } | undefined
}

/** Sample clips with a template, and a preview picture for each. They are made when somebody asks for them. */
export function createPreviews({ files, tool, renders, people, whenFilmMade, findVersion }: PreviewsOptions) {
  const making = createSharedTasks<void>()

  async function makeFilm(file: string, versionId: string, demoClipId: string) {
    const found = findVersion(versionId)
    // hasOwn keeps inherited names such as "constructor" from passing as a clip.
    const clip = Object.hasOwn(demoClips, demoClipId) ? demoClips[demoClipId] : undefined
    // Ends quietly for an unknown version or clip, and when the film is already there.
    if (!found || !clip || (await files.sizeOf(file))) return
    const film = `films/${clip.film}.mp4`
    await whenFilmMade(film)
    // The stored definition lacks default values, so it is validated again to get a complete pack.
    const pack = validateStylePack(found.version.definition)
    const handle = people.card(found.ownerId)?.displayName
    const wanted = {
      pack,
      ownerId: found.ownerId,
      film,
      seconds: lengthOf(clip),
      moments: momentsIn(clip, pack),
      names: { gameName: gameNameOf(clip.film), ...(handle && { handle }) },
    }
    const overlay = `${file}.webm`
    await files.make(file, (output) => makeTemplateFilm({ files, tool, renders }, wanted, { overlay, output }))
  }

  async function makePoster(file: string, film: string) {
    await whenMade(film)
    // The film can still be missing after the wait, since makeFilm returns without one for unknown
    // ids.
    if (!(await files.sizeOf(film)) || (await files.sizeOf(file))) return
    // About 2.2 seconds in (1.4 + 0.8). Placed before -i, -ss seeks in the input.
    const from = ['-ss', String(POSTER_AT_SEC), '-i', files.pathOf(film)]
    await files.make(file, (work) => tool.run([...from, '-frames:v', '1', '-q:v', '3', work]))
  }

  /** Resolves when this file exists, and at once for any other. */
  async function whenMade(file: string): Promise<void> {
    const [, versionId, demoClipId, ending] = PREVIEW_FILE.exec(file) ?? []
    if (!versionId || !demoClipId) return
    // Tasks are keyed by file, so a poster waiting for its film doesn't wait for itself.
    await making.share(file, () =>
      ending === 'jpg'
        ? makePoster(file, previewFile({ versionId }, demoClipId, 'mp4'))
        : makeFilm(file, versionId, demoClipId),
    )
  }

  return { whenMade }
}
