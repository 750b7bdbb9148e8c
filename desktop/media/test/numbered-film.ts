/** Films that show whether an edit kept the right frames, and their sound with them. */
import { execFileSync, spawnSync } from 'node:child_process'
import { argList } from '../tool/arg-list.ts'
import { findMediaTool } from '../tool/media-tool.ts'

const ffmpegPath = findMediaTool() ?? 'ffmpeg'

/** Frames are striped by the bits of their number. */
const BITS = 16
const SOUND_RATE = 48_000
/** Nothing is heard for so long before a click. */
const QUIET_SAMPLES = SOUND_RATE / 4
const LOUD = 0.2

/** Writes a film whose frames are numbered from 0 on, with a click at each full second in all of its sounds. */
export function makeNumberedFilm(
  path: string,
  { seconds = 10, rate = 30, sounds = 1, args = [] as readonly string[] } = {},
): string {
  const frames = Array.from({ length: seconds * rate }, (_, number) =>
    Array.from({ length: BITS }, (_bit, place) => ((number >> place) % 2 === 1 ? 255 : 0)),
  )
  const clicks = `aevalsrc='lt(mod(t,1),0.01)*sin(2*PI*2000*t)':s=${SOUND_RATE}:d=${seconds},aformat=channel_layouts=stereo`
  execFileSync(
    ffmpegPath,
    [
      ...argList`-v error -y -f rawvideo -pix_fmt gray -s ${BITS}x1 -r ${rate} -i pipe:0 -f lavfi -i ${clicks} -map 0:v`,
      ...Array.from({ length: sounds }, () => argList`-map 1:a`).flat(),
      ...argList`-vf scale=320:180:flags=neighbor,format=yuv420p -c:v libx264 -preset veryfast -threads 2 -c:a aac`,
      ...args,
      path,
    ],
    { input: Buffer.from(frames.flat()) },
  )
  return path
}

export interface PlayedFilm {
  /** In the order in which they are shown. */
  frames: { number: number; sec: number }[]
  /** When clicks are heard. */
  clicks: number[]
}

const decode = (path: string, args: readonly string[]) => {
  const { stdout, stderr, status } = spawnSync(ffmpegPath, ['-hide_banner', '-i', path, ...args, 'pipe:1'], {
    maxBuffer: 2 ** 30,
  })
  if (status !== 0) throw new Error(stderr.toString())
  return {
    bytes: stdout,
    times: [...stderr.toString().matchAll(/ pts_time:(-?[\d.]+)/g)].map(([, sec]) => Number(sec)),
  }
}

/** The pictures of a film that was made from a numbered one. */
export function numberedFrames(path: string, part = 'crop=iw:ih/8:0:ih/8'): PlayedFilm['frames'] {
  // Evenly spaced, none is repeated or left out on its way here.
  const stripes = `showinfo,${part},scale=${BITS}:1:flags=area,format=gray,setpts=N/25/TB`
  const picture = decode(path, argList`-an -vf ${stripes} -r 25 -f rawvideo`)
  return picture.times.map((sec, index) => ({
    sec,
    number: [...picture.bytes.subarray(index * BITS, (index + 1) * BITS)].reduce(
      (sum, bit, place) => sum + (bit > 127 ? 1 << place : 0),
      0,
    ),
  }))
}

/** Plays such a film. Sound is heard as it comes, whatever its time stamps say later on. */
export function playNumberedFilm(path: string, part?: string): PlayedFilm {
  const frames = numberedFrames(path, part)
  const sound = decode(path, argList`-vn -af ashowinfo -ac 1 -ar ${SOUND_RATE} -f f32le`)
  const samples = new Float32Array(Uint8Array.from(sound.bytes).buffer)
  const clicks: number[] = []
  let quiet = QUIET_SAMPLES
  for (const [index, sample] of samples.entries()) {
    const isLoud = Math.abs(sample) > LOUD
    if (isLoud && quiet >= QUIET_SAMPLES) clicks.push((sound.times[0] ?? 0) + index / SOUND_RATE)
    quiet = isLoud ? 0 : quiet + 1
  }
  return { frames, clicks }
}
