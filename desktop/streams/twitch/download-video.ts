/*
 * Has ffmpeg copy the streams of an online playlist into a ".part" file beside the output, without
 * encoding them anew. The file is then measured, and moved to its final name if it is long enough.
 * A failure of the run, the check or the move deletes the part and passes the error on.
 */
import { rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createInterface } from 'node:readline'
import { hasRoomFor } from '../../files/free-bytes.ts'
import { moveFile } from '../../files/move-file.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { probeStreams } from '../../media/tool/probe-streams.ts'
import { closeInput } from '../../media/tool/run-process.ts'
import { runFfmpeg } from '../../media/tool/run-ffmpeg.ts'

const MIN_DOWNLOAD_MS = 30 * 60_000
const MAX_DOWNLOAD_MS = 48 * 3600_000
/**
 * Allows twice the playing time: 2 h of video get 4 h, while 10 min would get 20 and are raised to
 * the minimum of 30.
 */
const MS_PER_SEC_OF_VIDEO = 2000
const MIN_TOLERANCE_SEC = 5
const TOLERANCE = 0.005

export interface VideoDownload {
  ffmpegPath: string
  playlistUrl: string
  output: string
  /** Nothing when nobody knows. */
  totalSec: number | undefined
  /** 0 when nobody knows. */
  bitsPerSec: number
  signal: AbortSignal
  /** Hears the share that is done, 0 to 1. */
  onProgress: (share: number) => void
}

const partOf = (output: string) => `${output}.part`

/** Deletes what a download has left that was ended with the program. */
export const removePart = (output: string) => rm(partOf(output), { force: true, maxRetries: 3 })

/** Copies the video of an HLS playlist into an MP4, which gets its name once it is whole. */
export async function downloadHlsVideo(download: VideoDownload): Promise<void> {
  const { ffmpegPath, playlistUrl, output, totalSec, bitsPerSec, signal, onProgress } = download
  const part = partOf(output)
  const timeoutMs = totalSec
    ? Math.min(MAX_DOWNLOAD_MS, Math.max(MIN_DOWNLOAD_MS, totalSec * MS_PER_SEC_OF_VIDEO))
    : MAX_DOWNLOAD_MS
  await removePart(output)
  // An unknown length or bit rate makes the need 0 bytes. At 8000 bits per second, 10 s need
  // 10,000 bytes.
  if (!hasRoomFor((bitsPerSec / 8) * (totalSec ?? 0), dirname(output)))
    throw new Error(`there is no room for ${output}`)
  const args = [
    ...argList`-hide_banner -nostats -loglevel error -y -protocol_whitelist https,tls,tcp,crypto -f hls -i ${playlistUrl}`,
    ...argList`-map 0:v -map 0:a? -c copy -bsf:a aac_adtstoasc -movflags +faststart -f mp4 -progress pipe:1 ${part}`,
  ]
  try {
    await runFfmpeg(ffmpegPath, args, timeoutMs, 'twitch-vod-download', {
      signal,
      attach(child) {
        closeInput(child)
        createInterface({ input: child.stdout }).on('line', (line) => {
          // Both names count microseconds.
          const micros = /^out_time_[um]s=(\d+)$/.exec(line)?.[1]
          if (micros !== undefined && totalSec) onProgress(Math.min(1, Number(micros) / 1e6 / totalSec))
        })
      },
    })
    const measuredSec = (await probeStreams(ffmpegPath, part))?.durationSec
    // This is 0.5 % of the length, but at least 5 s: a video of 7200 s may lack 36 s, one of 600 s
    // may lack 5.
    const tolerance = Math.max(MIN_TOLERANCE_SEC, (totalSec ?? 0) * TOLERANCE)
    if (!measuredSec || (totalSec && measuredSec < totalSec - tolerance))
      throw new Error(`the download measures ${measuredSec ?? 'nothing'} of ${totalSec} s`)
    await moveFile(part, output)
  } catch (error) {
    await removePart(output)
    throw error
  }
}
