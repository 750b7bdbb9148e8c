import { copyBytes } from '../../files/move-file.ts'
import { cutClip, stripAudio } from '../../media/clips/clip-jobs.ts'
import { applyMicGain } from '../../media/sound/mic-remix.ts'
import type { JobControls } from '../../media/tool/run-ffmpeg.ts'
import type { TrimSection } from '../../../shared/records/library.ts'
import type { Original } from '../rewrites/kept-originals.ts'

/** What is needed to make a clip again from its original. */
interface Remake {
  output: string
  /** Of the original; all of it when not given. */
  stretch: TrimSection | undefined
  /** How loud the microphone is in the clip's mix. */
  micMixGain: number | undefined
}

/** Writes a stretch of an original, with the clip's sound as it is now. Answers what was really cut. */
export async function remakeFromOriginal(
  ffmpeg: string,
  { file, record: { audioStripped, micGainDelta: delta } }: Original,
  { output, stretch, micMixGain: gain }: Remake,
  controls: JobControls,
): Promise<TrimSection | undefined> {
  const sound = audioStripped ? 'none' : 'encoded'
  const cut = stretch && (await cutClip(ffmpeg, { input: file, output, ...stretch, sound }, controls))
  if (!cut) await (audioStripped ? stripAudio(ffmpeg, { input: file, output }, controls) : copyBytes(file, output))
  if (!audioStripped) await applyMicGain(ffmpeg, { path: output, delta, gain }, controls)
  return cut
}
