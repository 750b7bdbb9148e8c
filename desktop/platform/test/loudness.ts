/*
 * Measures the mean volume of a narrow band around one frequency by running ffmpeg and reading its
 * report.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { findMediaTool } from '../../media/tool/media-tool.ts'

const execute = promisify(execFile)

/** How loud a frequency is in one sound track, in decibels. */
export async function loudness(file: string, track: number, frequency: number) {
  const filter = `bandpass=f=${frequency}:width_type=h:w=100,volumedetect`
  const measure = ['-i', file, '-map', `0:a:${track}`, '-af', filter, '-f', 'null', '-']
  const { stderr } = await execute(findMediaTool() ?? 'ffmpeg', measure)
  // The report comes on standard error; if it holds no mean volume, the result is NaN.
  return Number(/mean_volume: (-?[\d.]+) dB/.exec(stderr)?.[1])
}
