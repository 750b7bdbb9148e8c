/** How far the file of a post is. */
export interface PostStatus {
  text: string
  tone?: 'done' | 'warn' | undefined
  /** In percent. */
  progress?: number | undefined
}

export const MAX_POST_CAPTION = 2200
