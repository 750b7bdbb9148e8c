import type { Post } from '../../domain/posts/post.ts'

const TALL_RATIO = 1.2
/** How many wide tiles are above each other beside a tall one. */
const STACK = 3

/** A tall tile with wide ones beside it, or a row of wide tiles. */
interface BentoSection {
  readonly tall?: Post
  readonly tallSide?: 'left' | 'right'
  readonly wides: readonly Post[]
}

/** The arranged posts, and those that wait until there are enough for another section. */
export interface Bento {
  readonly columns: number
  readonly posts: readonly Post[]
  readonly sections: readonly BentoSection[]
  readonly waiting: { readonly tall: readonly Post[]; readonly wide: readonly Post[] }
  readonly blockCount: number
  readonly isRowNext: boolean
}

interface BentoOptions {
  readonly columns: number
  /** The last post has been loaded, so the waiting ones are arranged, too. */
  readonly isComplete: boolean
}

const isTall = ({ media: [first] }: Post) =>
  Boolean(first?.width && first.height && first.height / first.width >= TALL_RATIO)

/** Whether posts were only added at the end. In that case, the other tiles keep their places. */
function isContinued(before: Bento | undefined, posts: readonly Post[], columns: number): before is Bento {
  return before?.columns === columns && before.posts.every((post, index) => post === posts[index])
}

/** Arranges the posts. As long as there are tall ones, sections with one and rows of wide ones alternate. */
export function layOutBento(posts: readonly Post[], { columns, isComplete }: BentoOptions, previous?: Bento): Bento {
  const before = isContinued(previous, posts, columns) ? previous : undefined
  const added = posts.slice(before?.posts.length ?? 0)
  const sections = [...(before?.sections ?? [])]
  const tall = [...(before?.waiting.tall ?? []), ...added.filter(isTall)]
  const wide = [...(before?.waiting.wide ?? []), ...added.filter((post) => !isTall(post))]
  const besideTall = (columns - 1) * STACK
  let { blockCount, isRowNext } = before ?? { blockCount: 0, isRowNext: false }

  for (;;) {
    const isBlockWaiting = !isRowNext && tall.length > 0
    if (isBlockWaiting && wide.length >= besideTall) {
      const [first] = tall.splice(0, 1)
      if (first) {
        const tallSide = blockCount % 2 === 0 ? 'right' : 'left'
        sections.push({ tall: first, tallSide, wides: wide.splice(0, besideTall) })
      }
      blockCount++
      isRowNext = true
    } else if (wide.length >= columns && (!isBlockWaiting || isComplete)) {
      sections.push({ wides: wide.splice(0, columns) })
      isRowNext = false
    } else if (tall.length > (isComplete ? 0 : 1)) {
      // If there aren't enough wide posts to put beside them, tall posts are shown as wide ones.
      wide.push(...tall.splice(isComplete ? 0 : 1))
      if (isComplete) isRowNext = true
    } else break
  }
  if (isComplete && wide.length > 0) sections.push({ wides: wide.splice(0) })
  return { columns, posts: [...posts], sections, waiting: { tall, wide }, blockCount, isRowNext }
}
