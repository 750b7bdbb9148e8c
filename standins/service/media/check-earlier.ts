import { setImmediate } from 'node:timers/promises'
import { messageOf } from '../../../shared/message-of.ts'
import { clipForOthers } from '../clips/for-others.ts'
import { squarePngOf } from '../game-icons/square-png.ts'
import { Refusal } from '../http/refusal.ts'
import type { Service } from '../topics.ts'
import { wasStopped } from './media-tool.ts'

const TOO_LARGE = 413
/** All posts are written before files are deleted, which takes too long to do it for each one. */
const DELETED_AT_ONCE = 40

/**
 * Checks the icons and posts that earlier versions have stored, because these checked less. Goes through them once, in
 * the background and one after another. Shared clips are checked when somebody opens them. Photos of phones get the
 * copies that they lack because of an earlier version, a crash or a full disk.
 */
export async function checkEarlierMedia(service: Service) {
  const { store, clips, posts, gameIcons, shownMedia, uploads, files } = service
  await setImmediate() // by now, the store has taken in the records of earlier versions

  for (const icon of gameIcons.notDrawn()) {
    const { submittedById, gameProcessIconId, file } = icon
    await check(
      () => gameIcons.redraw(icon, (sent) => squarePngOf(shownMedia, submittedById, sent)),
      async () => {
        gameIcons.reject(gameProcessIconId)
        await files.remove(file)
      },
    )
  }

  /** Originals and copies. Only one of the two is shown in the end. */
  const perhapsUnused: { file: string }[] = []
  async function deleteUnused() {
    if (await store.written()) await uploads.discard(...perhapsUnused.splice(0))
  }

  for (const post of posts.withUncheckedMedia()) {
    async function copyOf(file: string) {
      const copy = await shownMedia.copyOf(post.authorId, file)
      perhapsUnused.push({ file }, { file: copy })
      return copy
    }
    await check(
      async () => {
        const media = []
        for (const { file, poster, ...facts } of post.media)
          media.push({ ...facts, file: await copyOf(file), poster: poster && (await copyOf(poster)) })
        posts.change(post, { media, isMediaChecked: true })
      },
      // Staff find it among the posts that the scan has held back.
      () => {
        const scan = { ...post.scan, rating: 'INAPPROPRIATE', labels: 'too large to be shown' } as const
        posts.change(post, { scan, isMediaChecked: true })
      },
    )
    if (perhapsUnused.length >= DELETED_AT_ONCE) await deleteUnused()
  }
  await deleteUnused()

  for (const photo of clips.hiddenPhotos())
    await check(
      () => clipForOthers(service, photo),
      () => {},
    )
}

/** What can't be read stays: it harms nobody, and the reason may be a missing ffmpeg. The next start tries again. */
async function check(pass: () => Promise<unknown>, hide: () => unknown) {
  try {
    await pass()
  } catch (error) {
    if (wasStopped(error)) throw error
    if (error instanceof Refusal && error.status === TOO_LARGE) await hide()
    else console.warn('[service] a file of an earlier version could not be checked:', messageOf(error))
  }
}
