/*
 * Runs a composition job through ffmpeg under a time limit that grows with the clip, and can
 * repeat a failed run once with the facecam's border taken out. The second run gets a full time
 * limit of its own, and its failure reaches the caller.
 */
import { runJob, type JobControls } from '../tool/run-ffmpeg.ts'
import { buildCompositionArgs, type CompositionJob } from './composition.ts'

export async function runComposite(
  ffmpegPath: string,
  job: CompositionJob,
  durationSec: number,
  controls?: JobControls,
): Promise<void> {
  // A 10 s clip gets 10 * 12,000 + 60,000 = 180,000 ms; up to 5 s the floor of 120,000 applies.
  const timeoutMs = Math.max(120_000, Math.ceil(Math.max(0, durationSec)) * 12_000 + 60_000)
  await runJob(ffmpegPath, { args: buildCompositionArgs(job), timeoutMs, label: 'composite', durationSec }, controls)
}

/** A clip without the camera's border is better than none. */
export async function runCompositeWithBorderFallback(
  ffmpegPath: string,
  job: CompositionJob,
  durationSec: number,
  controls?: JobControls,
): Promise<void> {
  try {
    await runComposite(ffmpegPath, job, durationSec, controls)
  } catch (error) {
    const hasBorder = job.layers.some((layer) => layer.kind === 'facecam' && layer.border)
    // After an abort, another run would restart work that the caller has cancelled.
    if (!hasBorder || controls?.signal?.aborted) throw error
    console.warn('[facecam] the render failed with the camera’s border; drawing the camera without it', error)
    // The layers are copied, so the caller's job keeps its border. Without one, the height follows
    // from the width and `sourceSize` is not needed.
    const layers = job.layers.map((layer) =>
      layer.kind === 'facecam' ? Object.assign({}, layer, { border: undefined, sourceSize: undefined }) : layer,
    )
    await runComposite(ffmpegPath, { ...job, layers }, durationSec, controls)
  }
}
