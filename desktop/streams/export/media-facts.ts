import { defined } from '../../../shared/defined.ts'
import { audioStreams, frameRate, probeStreams, videoSize } from '../../media/tool/probe-streams.ts'
import type { TimelineFile } from './export-timeline.ts'

/** What a media file says of itself; a file that cannot be read has no sound streams and nothing else. */
export type MediaFacts = Omit<TimelineFile, 'filePath' | 'durationSec'> & { durationSec?: number }

/** Looks into each file once, however often an export asks. */
export function createMediaFacts(ffmpegPath: string): (path: string) => Promise<MediaFacts> {
  const known = new Map<string, Promise<MediaFacts>>()

  async function read(path: string): Promise<MediaFacts> {
    const probe = await probeStreams(ffmpegPath, path)
    if (!probe) return { audioTracks: [] }
    return defined({
      durationSec: probe.durationSec,
      ...videoSize(probe),
      fps: frameRate(probe),
      audioTracks: audioStreams(probe).map(({ channels, sampleRateHz }) => defined({ channels, sampleRateHz })),
    })
  }

  return (path) => {
    const facts = known.get(path) ?? read(path)
    known.set(path, facts)
    return facts
  }
}
