import { expect, test } from 'vitest'
import { postPreviewImage, starIcons } from './post-rules.ts'

test.each([
  [0, '☆☆☆☆☆'],
  [3.5, '★★★½☆'],
  [5, '★★★★★'],
])('the stars of %s', (rating, stars) => {
  const signs: Record<string, string> = {
    'tabler-star-filled': '★',
    'tabler-star-half-filled': '½',
    'tabler-star': '☆',
  }
  expect(
    starIcons(rating)
      .map((icon) => signs[icon])
      .join(''),
  ).toBe(stars)
})

test('a post is shown by its first picture only', () => {
  const film = { mediaType: 'VIDEO', source: 'KESTOVA_CLIP', mediaLink: 'film.mp4' } as const
  const picture = { mediaType: 'IMAGE', source: 'UPLOAD', mediaLink: 'picture.png' } as const
  expect([[film, picture], [picture], []].map((media) => postPreviewImage({ media }))).toEqual([
    undefined,
    'picture.png',
    undefined,
  ])
})
