import { messageOf } from '../../../shared/message-of.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { runFfmpeg } from '../../media/tool/run-ffmpeg.ts'

const TIMEOUT_MS = 60_000
const MAX_PICTURE_BYTES = 1_000_000
/** Of 255. A black picture may have some noise. */
const DARK = 16
/** What 16-bit sound of nothing but zeros has at most. */
const SILENCE = /max_volume: -9\d/

/** Says in words for the log whether a clip is black or silent. */
export async function findEmptiness(ffmpegPath: string, clip: string): Promise<string[]> {
  // Decodes key frames alone, to leave the processor to the game.
  const picture = argList`-map 0:v:0 -vf scale=16:16,format=gray -f rawvideo pipe:1`
  const sound = argList`-map 0:a:0 -af volumedetect -f null -`
  const args = [...argList`-nostats -skip_frame nokey -i ${clip}`, ...picture, ...sound]
  const { stdout, stderrTail } = await runFfmpeg(ffmpegPath, args, TIMEOUT_MS, 'look at a clip', {
    maxBytes: MAX_PICTURE_BYTES,
  })
  const isBlack = stdout.every((brightness) => brightness < DARK)
  return [...(isBlack ? ['all black'] : []), ...(SILENCE.test(stderrTail) ? ['silent'] : [])]
}

/** Checks only the first clip of each start: if that one is black or silent, so are all that follow. */
export function createFirstClipCheck(ffmpegPath: () => string | undefined): (clip: string) => Promise<void> {
  let isDone = false
  return async (clip) => {
    const ffmpeg = ffmpegPath()
    if (isDone || !ffmpeg) return
    isDone = true
    try {
      for (const lack of await findEmptiness(ffmpeg, clip)) console.warn(`[recorder] the first clip is ${lack}`)
    } catch (error) {
      console.warn(`[recorder] the first clip could not be looked at: ${messageOf(error)}`)
    }
  }
}
