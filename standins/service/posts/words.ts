import type { Post } from './records.ts'

/** All that a post says. */
export const wordsOf = ({ title, caption }: Pick<Post, 'title' | 'caption'>) =>
  [title, caption].filter(Boolean).join('\n')
