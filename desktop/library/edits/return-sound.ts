import type { TrimSection } from '../../../shared/records/library.ts'
import { EVEN_SOUND, soundCodec } from '../../media/clips/clip-jobs.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { applyMicGain } from '../../media/sound/mic-remix.ts'
import { encodeTimeoutMs, runJob, type JobControls } from '../../media/tool/run-ffmpeg.ts'
import type { Original } from '../rewrites/kept-originals.ts'

interface Files {
  /** The muted clip, or another version of it. */
  picture: string
  output: string
  /** How loud the microphone is in the clip's mix. */
  micMixGain: number | undefined
}

/** Writes a muted clip with the sound that its original has, as it was in the clip. */
export async function returnSound(
  ffmpegPath: string,
  { file: sound, record: { window, micGainDelta: delta } }: Original,
  { picture, output, micMixGain: gain }: Files,
  controls?: JobControls,
): Promise<void> {
  await joinSound(ffmpegPath, { picture, sound, window, output }, controls)
  await applyMicGain(ffmpegPath, { path: output, delta, gain }, controls)
}

/** Writes a clip with its own picture and the sound of another file, or of a stretch of it. */
async function joinSound(
  ffmpegPath: string,
  files: { picture: string; sound: string; window?: TrimSection | undefined; output: string },
  controls?: JobControls,
): Promise<void> {
  const { picture, sound, window, output } = files
  const [cut, codec] = window
    ? [argList`-ss ${window.startSec} -to ${window.endSec}`, [...EVEN_SOUND, ...soundCodec(output)]]
    : [[], argList`-c:a copy`]
  const args = [
    ...argList`-y -i ${picture}`,
    ...cut,
    ...argList`-i ${sound} -map 0:v -map 1:a? -c:v copy`,
    ...codec,
    ...argList`-movflags +faststart ${output}`,
  ]
  const timeoutMs = encodeTimeoutMs(window ? window.endSec - window.startSec : 0)
  await runJob(ffmpegPath, { args, timeoutMs, label: 'return-sound' }, controls)
}
