/*
 * Writes each layout as short lines of text, such as "T1 right: W1 W2 W3", so that whole
 * arrangements can be compared at a glance.
 */
import { expect, test } from 'vitest'
import type { Post } from '../../domain/posts/post.ts'
import { type Bento, layOutBento } from './bento.ts'

const made = new Map<string, Post>()
/** Makes posts from names: "T1 W1 W2" is a tall one and two wide ones. The same name is always the same object. */
const posts = (names: string) =>
  names.split(' ').map((postId) => {
    // 6 / 5 is exactly the ratio of 1.2 from which a post is tall, so this also covers the limit.
    // W9 has no media and must count as wide.
    const size = postId.startsWith('T') ? { width: 5, height: 6 } : { width: 16, height: 9 }
    const post = made.get(postId) ?? ({ postId, media: postId === 'W9' ? [] : [size] } as unknown as Post)
    // The layout compares posts by identity to see whether a list continues the previous one. New
    // objects for the same names would make it start again.
    made.set(postId, post)
    return post
  })

const written = ({ sections }: Bento) =>
  sections.map(({ tall, tallSide, wides }) =>
    [tall && `${tall.postId} ${tallSide}:`, ...wides.map(({ postId }) => postId)].filter(Boolean).join(' '),
  )

test.each([
  [
    'blocks and rows take turns',
    'T1 W1 W2 W3 W4 W5 W6 W7 W8 W9 T2 W10 W11 W12 W13 W14 W15',
    { columns: 3, isComplete: false },
    ['T1 right: W1 W2 W3 W4 W5 W6', 'W7 W8 W9', 'T2 left: W10 W11 W12 W13 W14 W15'],
  ],
  ['a tall one waits for its neighbours', 'T1 T2 T3 W1 W2', { columns: 3, isComplete: false }, []],
  ['at the end, nothing waits', 'T1 W1 W2 W3', { columns: 3, isComplete: true }, ['W1 W2 W3', 'T1']],
  ['two columns', 'T1 W1 W2 W3 W4 W5', { columns: 2, isComplete: true }, ['T1 right: W1 W2 W3', 'W4 W5']],
])('%s', (_, names, options, expected) => {
  expect(written(layOutBento(posts(names), options))).toEqual(expected)
})

test('tiles stay in their places when posts are added, and close the gap when one is removed', () => {
  const options = { columns: 3, isComplete: false }
  // T1 needs six wide tiles beside it, but there are five. T2 is therefore used as a wide one and
  // takes the sixth place, so nothing is left waiting.
  const first = layOutBento(posts('T1 T2 W1 W2 W3 W4 W5'), options)
  const second = layOutBento(posts('T1 T2 W1 W2 W3 W4 W5 T3 W6 W7 W8 W9'), options, first)
  expect(written(second)).toEqual([...written(first), 'W6 W7 W8'])
  // Without T2 the list no longer starts with the earlier posts, so everything is arranged anew
  // and W6 moves up.
  expect(written(layOutBento(posts('T1 W1 W2 W3 W4 W5 W6'), options, second))).toEqual(['T1 right: W1 W2 W3 W4 W5 W6'])
})
