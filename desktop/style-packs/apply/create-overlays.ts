/*
 * Builds the parts that style clips and connects them into the handlers that the page calls. Parts
 * are made in order of need: records and jobs come before the films that use them, and films
 * before the applies. Single instances of the records, planner, films and applies are passed
 * around, so the parts work on the same state. Clips are narrowed to the user's own ones before
 * the handlers see them, and generated files go into separate folders under the user data folder.
 */
import { basename, join } from 'node:path'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { overlays } from '../../../shared/bridge/overlays.ts'
import type { FacecamLayout } from '../../../shared/facecam-layout.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { CameraTracks } from '../../files/camera-tracks.ts'
import type { MediaFolders } from '../../files/media-folders.ts'
import type { BorderPictures } from '../../media/camera/border-pictures.ts'
import type { ServiceApi } from '../../service/service-api.ts'
import type { StylePackStore } from '../packs/pack-store.ts'
import { type ApplyRecordsOptions, createApplyRecords } from './apply-records.ts'
import type { StyleRenderer } from './composite.ts'
import { overlayHandlers, type OverlayHandlersOptions } from './overlay-handlers.ts'
import { createOverlayFilms } from './overlay-films.ts'
import { createStylePlanner } from './plan-style.ts'
import { createRenderJobs } from './render-jobs.ts'
import { createRenderQuotes } from './render-quotes.ts'
import { createStyleApplies } from './style-applies.ts'
import { createStyleAssets } from './style-assets.ts'
import { createStyleComposites, type StylableClips, type StyleCompositesOptions } from './style-composites.ts'
import { createStyleSounds } from './style-sounds.ts'
import { createStyledCaptions, type StyledCaptionsOptions } from './styled-captions.ts'
import { createStyledFacecams } from './styled-facecam.ts'

export interface OverlaysOptions {
  userData: string
  folders: Pick<MediaFolders, 'clips'>
  service: Pick<ServiceApi, 'isSignedIn' | 'call'>
  accountKey: ApplyRecordsOptions['accountKey']
  store: Pick<StylePackStore, 'list' | 'load'>
  /**
   * Passed on as a function and not called here, so a path that is still missing during wiring
   * does no harm.
   */
  ffmpegPath(): string | undefined
  clips: StylableClips & {
    /** Every clip that is listed. */
    getClips(): readonly LibraryClip[]
    /** Has the clips folder read again. */
    scan(): Promise<unknown>
    /**
     * May answer with a clip that is not the user's own; findOwn filters those out.
     */
    findClip(id: string): LibraryClip | undefined
    whenReady(clip: LibraryClip): Promise<void>
    prepareManifest(clip: LibraryClip): Promise<boolean>
    isOwn(clip: LibraryClip): boolean
    cameraTracks: Pick<CameraTracks, 'holds'>
  }
  transcriptions: StyledCaptionsOptions['transcriptions']
  writeCaptions: StyleRenderer['writeCaptions']
  borders: Pick<BorderPictures, 'borderPicturePath' | 'downloadBorderPicture'>
  /** The player's present choice. */
  facecamLayout(): FacecamLayout
  announce: OverlayHandlersOptions['announce']
  onStyled: StyleCompositesOptions['onStyled']
  /**
   * Handed over uncalled, so the composites can ask for the present state while they work.
   */
  isQuitting(): boolean
}

/** All that lays templates over clips, ready to answer the page. */
export function createOverlays(options: OverlaysOptions): Handlers<typeof overlays> {
  const { userData, folders, service, accountKey, store, ffmpegPath, clips, transcriptions, borders } = options
  // These functions are taken off their object and called without it, so their implementations
  // must not rely on "this". The same goes for isSignedIn, store.list, clips.scan and
  // clips.whenReady below.
  const { readManifest, isOwn } = clips
  // The records and the sound downloader must be given this same folder, as one has to find what
  // the other stores.
  const soundsFolder = join(userData, 'style-sounds')

  // Compares the file name without its folder, so clips in different folders can share a name.
  // That is why a list is returned, and the caller has to narrow it down.
  const ownClipsNamed = (name: string) =>
    clips.getClips().filter((clip) => isOwn(clip) && basename(clip.filePath) === name)
  // A clip that is not the user's own is answered like one that does not exist.
  const findOwn = (id: string) => {
    const clip = clips.findClip(id)
    return clip && isOwn(clip) ? clip : undefined
  }
  // Reduces a failed load to undefined; the reason is dropped for the handlers and the quotes
  // alike.
  async function loadPack(id: string) {
    const loaded = await store.load(id)
    return loaded.ok ? loaded.document : undefined
  }

  // One instance serves both the planner and the camera.
  const assets = createStyleAssets(service)
  const records = createApplyRecords({ folder: join(userData, 'overlay-renders'), soundsFolder, folders, accountKey })
  const plan = createStylePlanner({ readManifest, ffmpegPath, assets })
  const facecams = createStyledFacecams({
    readManifest,
    cameraFreeTake: clips.cameraFreeTake,
    tracks: clips.cameraTracks,
    layout: options.facecamLayout,
    borders,
    assets,
  })
  // Used in two places: applies get only its begin function, composites get the whole object.
  const captions = createStyledCaptions({ readManifest, prepareManifest: clips.prepareManifest, transcriptions })
  const jobs = createRenderJobs(service)
  const { isSignedIn } = service
  // Films look up the state of the jobs through the same object that the applies receive.
  const films = createOverlayFilms({ records, jobs, isSignedIn, clipsNamed: ownClipsNamed })
  const applies = createStyleApplies({
    records,
    plan,
    jobs,
    films,
    facecams,
    downloadSound: createStyleSounds(soundsFolder),
    isSignedIn,
    beginCaptions: captions.begin,
  })
  const composites = createStyleComposites({
    clips,
    records,
    captions,
    renderer: { writeCaptions: options.writeCaptions, borderPicturePath: borders.borderPicturePath },
    ffmpegPath,
    workFolder: join(userData, 'style-composites'),
    onStyled: options.onStyled,
    isQuitting: options.isQuitting,
  })
  const quotes = createRenderQuotes({
    service,
    packs: { list: store.list, load: loadPack },
    clips: {
      // Searches every listed clip, own or not, which is why isOwn is passed beside it.
      withCloudId: (cloudClipId) => clips.getClips().find((clip) => clip.cloudClipId === cloudClipId),
      isOwn,
      named: ownClipsNamed,
      readManifest,
    },
    planStyle: plan,
    applies,
  })
  const { announce } = options
  return overlayHandlers({
    findClip: findOwn,
    // Filtered at each call, so clips added by a later scan are included.
    getClips: () => clips.getClips().filter(isOwn),
    scan: clips.scan,
    whenReady: clips.whenReady,
    readManifest,
    loadPack,
    plan,
    facecams,
    records,
    films,
    applies,
    composites,
    quotes,
    announce,
  })
}
