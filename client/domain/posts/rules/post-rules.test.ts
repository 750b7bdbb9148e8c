/*
 * Checks that the preview looks at the first medium alone: a film without a poster gives nothing,
 * even with a picture behind it.
 */
import { expect, test } from 'vitest'
import { postPreviewImage } from './post-rules.ts'

test('a post is shown by its first picture only', () => {
  const film = { mediaType: 'VIDEO', source: 'KESTOVA_CLIP', mediaLink: 'film.mp4' } as const
  const picture = { mediaType: 'IMAGE', source: 'UPLOAD', mediaLink: 'picture.png' } as const
  expect([[film, picture], [picture], []].map((media) => postPreviewImage({ media }))).toEqual([
    undefined,
    'picture.png',
    undefined,
  ])
})
