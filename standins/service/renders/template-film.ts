/*
 * Makes a preview of a clip with a player's template drawn over it. The overlays are planned for a
 * half-size frame, drawn by renders into a film of their own, and then laid over the clip by the
 * media tool, which writes the output. Planning, drawing and encoding share one frame, so that
 * sizes and positions agree.
 */
import { rm } from 'node:fs/promises'
import { buildCompositionArgs } from '../../../desktop/media/composition/composition.ts'
import type { PackMoment } from '../../../shared/style-packs/moment-texts.ts'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { type FrameTiming, planPackOverlays, type SceneElement } from '../../../shared/style-packs/planning.ts'
import { formatFit, frameSizeFor } from '../../../shared/style-packs/timing.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'
import type { Renders } from './renders.ts'

/** A sample clip with a player's template. */
export interface TemplateFilm {
  pack: StylePack
  ownerId: string
  /** The clip's file and its length. */
  film: string
  seconds: number
  moments: readonly PackMoment[]
  names: { handle?: string; gameName?: string }
}

interface Tools {
  files: Files
  tool: MediaTool
  renders: Renders
}

/** Previews are small on the page, so half the usual size is enough. */
const SCALE = 0.5
const WHOLE_FRAME = { width: 1920, height: 1080 }
const FPS = 30

function frameOf({ format }: StylePack): FrameTiming {
  const { width, height } = frameSizeFor(format, WHOLE_FRAME)
  // The height is rounded down to an even number, which video with 4:2:0 colour needs: 1350 is
  // halved to 675 and becomes 674.
  return { width: width * SCALE, height: Math.floor((height * SCALE) / 2) * 2, fps: FPS }
}

/** Everything that the template draws, with the times in the clip. */
function elementsOf({ pack, seconds, moments, names }: TemplateFilm, frame: FrameTiming): SceneElement[] {
  const { overlays } = planPackOverlays(moments, pack, { durationSec: seconds, ...names }, frame)
  // The overlay's times come after the spread, so they win over any in the element. The index
  // keeps ids apart when two overlays have elements with the same id: `title` in the third overlay
  // becomes `title-2`.
  return overlays.flatMap(({ elements, startSec, durationSec }, index) =>
    elements.map((element) => ({ ...element, id: `${element.id}-${index}`, fromSec: startSec, durationSec })),
  )
}

/** `overlay` names the file that holds what the template draws, while that is needed. */
export async function makeTemplateFilm(
  { files, tool, renders }: Tools,
  wanted: TemplateFilm,
  { overlay, output }: { overlay: string; output: string },
) {
  const { pack, ownerId, film, seconds } = wanted
  const frame = frameOf(pack)
  const elements = elementsOf(wanted, frame)
  try {
    // Without elements no overlay film is drawn, so the layers below must be empty in the same
    // case.
    if (elements.length > 0) {
      // Films have whole frames: 12.34 seconds are 370.2 frames, rounded to 370.
      const durationInFrames = Math.round(seconds * FPS)
      await renders.drawFilm(ownerId, overlay, { elements, frame: { ...frame, durationInFrames } })
    }
    const composition = buildCompositionArgs({
      input: files.pathOf(film),
      output,
      layers:
        elements.length > 0 ? [{ kind: 'overlay-video', source: files.pathOf(overlay), alpha: true, fps: FPS }] : [],
      audio: { mode: 'copy' },
      encode: { ...frame, fit: formatFit(pack.format), clipBox: pack.clip.box, crf: 24, mostThreads: 2 },
    })
    // Must be awaited inside the try, or the overlay would be deleted while the tool still reads
    // it.
    await tool.run(composition)
  } finally {
    // Runs after a failure, too. With `force`, a film that was never drawn is no error.
    await rm(files.pathOf(overlay), { force: true })
  }
}
