/*
 * Checks which captions a template gets and which listening that costs. A fake transcriber notes
 * each request as "store" or "hear" plus the audio, so the tests can compare both the result and
 * the exact order of requests.
 */
import { expect, test } from 'vitest'
import type { TranscribedAudio, Transcription } from '../../../shared/bridge/captions.ts'
import type { ClipManifest, ManifestTracks } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { createStyledCaptions } from './styled-captions.ts'

const clip = { id: 'a', filePath: 'a.mp4' } as LibraryClip
const cue = (text: string) => ({ startSec: 0, endSec: 1, text })

/** Which of the clip's sounds hold speech, and what was asked for. */
function open({ captions = [], tracks = {} }: Partial<ClipManifest>, speech: readonly TranscribedAudio[]) {
  const asked: string[] = []
  const listen =
    (how: string) =>
    async (_: LibraryClip, audio: TranscribedAudio): Promise<Transcription> => {
      asked.push(`${how} ${audio}`)
      // Refuses as for a clip without a microphone track; this reason is what becomes 'no-mic' in
      // the result.
      if (audio === 'isolated-mic' && tracks.micStreamIndex === undefined)
        return { ok: false, reason: 'no-isolated-mic' }
      // The cue's text is the name of the audio, so an expected cue shows which sound it came
      // from.
      return { ok: true, cues: speech.includes(audio) ? [cue(audio)] : [] }
    }
  const styled = createStyledCaptions({
    readManifest: () => ({ captions, tracks }) as unknown as ClipManifest,
    prepareManifest: async () => true,
    transcriptions: { transcribe: listen('store'), hear: listen('hear'), ended: async () => {} },
  })
  return { styled, asked }
}

const own = [cue('own')]
const mic: ManifestTracks = { micStreamIndex: 2 }

// Columns: title, manifest, micOnly, expected result, expected requests. With micOnly the clip's
// own captions are passed over, even when the microphone is missing.
test.each([
  ['captions that are there', { captions: own, tracks: mic }, false, { cues: own }, []],
  [
    'the microphone alone, beside those',
    { captions: own, tracks: mic },
    true,
    { cues: [cue('isolated-mic')] },
    ['hear isolated-mic'],
  ],
  ['a microphone that is missing', { captions: own }, true, { skipped: 'no-mic' }, ['hear isolated-mic']],
  ['everybody, without a microphone', {}, false, { cues: [cue('everything')] }, ['store everything']],
] as const)('a template gets %s', async (_, manifest, micOnly, captions, wanted) => {
  const { styled, asked } = open(manifest as Partial<ClipManifest>, ['isolated-mic', 'everything'])
  // The take below must pick up this job; a second listening would add another entry to the list.
  styled.begin(clip, micOnly)
  expect(await styled.take(clip, micOnly)).toMatchObject(captions)
  expect(asked).toEqual(wanted)
})

test('a silent microphone gives way to the mix', async () => {
  // Only the mix holds speech, and no begin comes first, so take has to start the listening
  // itself.
  const { styled, asked } = open({ tracks: mic }, ['everything'])
  expect(await styled.take(clip, false)).toMatchObject({ cues: [cue('everything')] })
  expect(asked).toEqual(['store isolated-mic', 'store everything'])
})
