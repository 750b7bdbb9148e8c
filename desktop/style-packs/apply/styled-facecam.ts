/*
 * Decides what a template does with a clip's camera, then dresses that decision in the template's
 * border. The plan is made synchronously from the manifest, the files on disk and the player's
 * present layout. Adding the border is a separate asynchronous step on a finished plan, since it
 * may have to look up and download a picture. Stored pictures are remembered by asset and shared
 * by all later calls on the same object.
 */
import { existsSync } from 'node:fs'
import type { FacecamBorder, FacecamLayout } from '../../../shared/facecam-layout.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { PackFacecam } from '../../../shared/style-packs/pack.ts'
import { cameraIntervals } from '../../../shared/style-packs/timing.ts'
import type { CameraTracks } from '../../files/camera-tracks.ts'
import type { BorderPictures } from '../../media/camera/border-pictures.ts'
import type { CameraFreeTake } from '../../media/camera/camera-free-take.ts'
import { hasUsableFacecamTrack } from '../../media/camera/facecam-burns.ts'
import type { StyledFacecam } from './local-work.ts'
import type { StyleAssets } from './style-assets.ts'

/** What a template does with a clip's camera. */
export interface CameraPlan {
  facecam?: StyledFacecam
  facecamHidden?: true
  /** The template shows the camera, but the clip has no recording of it. */
  isMissing?: true
}

export interface StyledFacecams {
  plan(clipPath: string, pack: PackFacecam, durationSec: number): CameraPlan
  /** The plan with the border that the template names; the player's own stays where that cannot be had. */
  withBorder(plan: CameraPlan, pack: PackFacecam): Promise<CameraPlan>
}

export interface StyledFacecamsOptions {
  readManifest(clipPath: string): ClipManifest | undefined
  cameraFreeTake(clipPath: string): CameraFreeTake | undefined
  tracks: Pick<CameraTracks, 'holds'>
  /** The player's present choice. */
  layout(): FacecamLayout
  borders: Pick<BorderPictures, 'borderPicturePath' | 'downloadBorderPicture'>
  assets: Pick<StyleAssets, 'resolveStyleAsset'>
}

export function createStyledFacecams(options: StyledFacecamsOptions): StyledFacecams {
  const { readManifest, cameraFreeTake, tracks, borders, assets } = options
  /** The stored pictures of templates, by asset. */
  const pictures = new Map<string, string>()

  function plan(clipPath: string, pack: PackFacecam, durationSec: number): CameraPlan {
    const manifest = readManifest(clipPath)
    const track = manifest?.tracks.facecam
    const take = manifest?.facecamBurnedIn ? cameraFreeTake(clipPath) : undefined
    const shows = pack.enabled ? cameraIntervals(pack, durationSec) : []
    // A camera that is burned into the picture also needs a take without it, or it could be
    // neither moved nor hidden.
    const isUsable =
      manifest !== undefined &&
      track !== undefined &&
      hasUsableFacecamTrack(manifest, durationSec) &&
      tracks.holds(track.file) &&
      existsSync(track.file) &&
      (!manifest.facecamBurnedIn || take !== undefined)
    // A missing camera is reported only if the template would show it at some time.
    if (!isUsable) return shows.length > 0 ? { isMissing: true } : {}

    if (shows.length > 0) {
      const { crop, ...layout } = options.layout()
      return {
        facecam: {
          // A camera that was cut out of the clip's own picture must not be cropped again.
          layout: { ...layout, ...(crop && !track.fromFrame && { crop }) },
          ...(pack.box && { box: pack.box, ...(pack.crop && { crop: pack.crop }) }),
          shows,
        },
      }
    }
    // The template shows no camera from here on. Without a take the camera is not in the picture,
    // so nothing needs to change.
    if (!take) return {}
    if (pack.enabled) return { facecamHidden: true }
    // The template leaves the camera alone, so it is drawn for the full length, such as 0 to 12
    // for a clip of 12 seconds, in the layout of the take if that is known.
    const wholeClip = [{ startSec: 0, endSec: durationSec }]
    return { facecam: { layout: take.layout ?? options.layout(), shows: wholeClip, asBefore: true } }
  }

  async function pictureOf(assetId: string): Promise<string | undefined> {
    const known = pictures.get(assetId)
    // A remembered picture counts only while its path can still be found; otherwise it is fetched
    // anew.
    if (known && borders.borderPicturePath(known)) return known
    const url = await assets.resolveStyleAsset(assetId)
    if (!url) return undefined
    const picture = await borders.downloadBorderPicture(url)
    if (!picture.ok) {
      console.warn('[overlays] the pack’s camera border was not used: ', picture.problem)
      return undefined
    }
    // Only successes are remembered, so a failed download is tried again the next time.
    pictures.set(assetId, picture.image)
    return picture.image
  }

  async function borderOf({ border }: PackFacecam, own: FacecamBorder | undefined) {
    // No border in the template keeps the player's own, whereas the kind 'none' removes it.
    if (!border) return own
    const { radiusPercent = 0 } = border.kind === 'none' ? {} : border
    if (border.kind === 'none') return undefined
    if (border.kind === 'color') {
      const { kind, color, thicknessPercent } = border
      return { kind, color: color.toUpperCase(), thicknessPercent, radiusPercent }
    }
    const image = await pictureOf(border.assetId)
    return image ? { kind: border.kind, image, radiusPercent } : own
  }

  return {
    plan,
    async withBorder(planned, pack) {
      const { facecam } = planned
      // A camera that stays as before keeps its border too.
      if (!facecam || facecam.asBefore) return planned
      // The player's border is taken out of the layout first; left in, it would survive a template
      // that wants none.
      const { border: own, ...layout } = facecam.layout
      const border = await borderOf(pack, own)
      return { ...planned, facecam: { ...facecam, layout: { ...layout, ...(border && { border }) } } }
    },
  }
}
