/*
 * Takes one clip's captions through a library on disk: no manifest yet, then prepared, edited,
 * styled, trimmed, and read again by a second library opened on the same player. The steps build
 * on each other, so their order matters: an edit is refused until `prepareCaptions` has made the
 * manifest that captions are stored in.
 */
import { afterAll, expect, test } from 'vitest'
import { createPlayer, makeClip } from '../library/test/library-fixture.ts'
import { createClipCaptions } from './clip-captions.ts'

const player = createPlayer()
afterAll(player.remove)

test('captions and their style are kept with the clip, and cut with it', async () => {
  await makeClip(player.clip('a.mp4'), { seconds: 3 })
  const library = player.open()
  await library.start()
  const [{ id: clipId } = { id: '' }] = library.getClips()
  const open = (clips = library) =>
    createClipCaptions({ clips, usualStyle: () => ({ preset: 'outline' }), isTranscribing: () => false })
  const captions = open()
  const cues = [{ startSec: 1, endSec: 2, text: 'gg' }]
  expect(captions.getCaptions(clipId)).toBeNull()
  expect(await captions.updateCaptions({ clipId, cues })).toEqual({ ok: false, reason: 'no-manifest' })
  expect(await captions.prepareCaptions(clipId)).toBe(true)
  expect(captions.getCaptions(clipId)).toMatchObject({ cues: [], resolvedStyle: { fontSizePx: 56 } })

  // The page sends no `edited` mark. Saving adds it, and a later transcription keeps the lines
  // that have it.
  const stored = [{ ...cues[0], edited: true }]
  expect(await captions.updateCaptions({ clipId, cues })).toMatchObject({ ok: true, captions: { cues: stored } })
  const style = { preset: 'boxed', fontSizePx: 900 } as const
  expect(await captions.updateStyle({ clipId, style })).toMatchObject({ captions: { style: { preset: 'boxed' } } })
  expect(library.getClips()[0]?.captionCount).toBe(1)

  // The cut starts at second 1, so the cue from 1 to 2 s must come back as 0 to 1 s.
  expect(await library.trimClip(clipId, 1, 3)).toMatchObject({ ok: true })
  await library.stop()

  const next = player.open()
  await next.start()
  expect(open(next).getCaptions(clipId)).toMatchObject({
    cues: [{ startSec: 0, endSec: 1, text: 'gg', edited: true }],
    style: { preset: 'boxed' },
  })
  await next.stop()
})
