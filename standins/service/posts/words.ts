import type { Post } from './records.ts'

/** All texts of a post. */
export const wordsOf = ({ title, caption }: Pick<Post, 'title' | 'caption'>) =>
  [title, caption].filter(Boolean).join('\n')
