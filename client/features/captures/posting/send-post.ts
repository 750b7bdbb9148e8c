/*
 * Sends a capture and its words to the host, and turns every answer into a `PostOutcome` that the
 * composer can show. Screenshots go in one call. A clip is normally published from its staged
 * upload; `sendClip` falls back to a direct upload only if that can't have made a post and
 * `reasonAgainstDirect` finds no objection. It updates the shared `StagedUpload`, from which the
 * composer sees whether the next try needs a new one.
 */
import type { LibraryClip, ScreenshotRecord, UploadResult } from '../../../../shared/records/library.ts'
import { itemTitle, type LibraryItem } from '../../../domain/captures/items.ts'
import { MAX_DIRECT_POST_BYTES } from '../../../domain/cloud/index.ts'
import { type GameChoice, gameRefOf } from '../../../domain/games/game-pick.ts'
import type { Post } from '../../../domain/posts/post.ts'
import { STATUS_NO_ROOM } from '../cloud/cloud-actions.ts'
import type { LocalCaptures } from '../disk/local-captures.ts'
import type { StagedUpload } from './staged-uploads.ts'

/** What the player has written and chosen. */
export interface PostWords {
  caption: string
  includeTitle: boolean
  game: GameChoice
  coverSeconds: number | undefined
}

export interface CapturePost extends PostWords {
  item: LibraryItem
  /**
   * Undefined for screenshots, and for a clip whose upload hasn't begun or has been published.
   */
  upload: StagedUpload | undefined
  isPosting: boolean
}

/** Why there is no post: a text from `pages.captures.upload`, or the host's own. */
export interface PostRefusal {
  status: 'no-room' | 'error'
  textKey?: string
  message?: string
}
export type PostOutcome = { status: 'ok'; post?: Pick<Post, 'postId'> } | PostRefusal

const MUTE_FAILED = 'mute-strip-failed'
/**
 * The host reports these problems as codes in `message`, which are replaced by translated texts.
 */
const textKeys: Readonly<Record<string, string>> = {
  [MUTE_FAILED]: 'muteStripFailed',
  'clip-too-large': 'clipTooLarge',
}

const refused = (textKey: string): PostOutcome => ({ status: 'error', textKey })
const OUT_OF_STORAGE: PostOutcome = { status: 'no-room', textKey: 'outOfStorage' }

/** Whether a message is meant for players. The service's are, network errors aren't. */
const isSentence = (text: string, status: number) => status > 0 && text !== '' && !/^\s*[[{<]/.test(text)

/**
 * No answer counts as status 0 with an empty message, which gives an error without a text. Known
 * codes are looked up before the message is considered as a sentence: one that starts with `{` or
 * `<` is dropped.
 */
function outcomeOf(answer: UploadResult | undefined): PostOutcome {
  if (answer?.ok) return { status: 'ok', ...(answer.postId && { post: { postId: answer.postId } }) }
  const { status = 0, message = '' } = answer ?? {}
  if (status === STATUS_NO_ROOM) return OUT_OF_STORAGE
  const textKey = textKeys[message]
  if (textKey) return refused(textKey)
  return { status: 'error', ...(isSentence(message, status) && { message }) }
}

/**
 * A call that fails or doesn't exist gives undefined, so callers needn't catch anything.
 */
const answered = (call: Promise<UploadResult> | undefined) => Promise.resolve(call).catch(() => undefined)

/** Undefined if the post should have no title. */
export const titleOf = ({ item, includeTitle }: CapturePost) => (includeTitle ? itemTitle(item) : undefined)

export const sendScreenshot = async (
  local: LocalCaptures,
  { filePath }: ScreenshotRecord,
  draft: CapturePost,
  requestKey: string,
) => outcomeOf(await answered(local.uploadSnip(filePath, draft.caption, gameRefOf(draft.game), requestKey)))

/**
 * What made the staging fail comes before the size, because it would also hold for a small clip.
 */
function reasonAgainstDirect({ fileSize }: LibraryClip, { failure }: StagedUpload): PostOutcome | undefined {
  if (failure?.message === MUTE_FAILED) return refused('muteStripFailed')
  if (failure?.status === STATUS_NO_ROOM) return OUT_OF_STORAGE
  return fileSize > MAX_DIRECT_POST_BYTES ? refused('stagingFailedLarge') : undefined
}

/**
 * Publishes the uploaded clip. If that has certainly failed, the clip is uploaded again together with the post. Does
 * nothing if another player has signed in.
 */
export async function sendClip(
  local: LocalCaptures,
  upload: StagedUpload,
  draft: CapturePost,
  { requestKey, isSamePlayer, onDirect }: { requestKey: string; isSamePlayer: () => boolean; onDirect: () => void },
): Promise<PostOutcome> {
  // This never rejects: a failed upload ends too, and is recognised by its missing `uploadId`.
  await upload.ended
  const clip = draft.item as LibraryClip
  const title = titleOf(draft)
  const texts = [draft.caption, title, draft.coverSeconds, gameRefOf(draft.game), requestKey] as const
  if (upload.uploadId && isSamePlayer()) {
    const answer = await answered(local.publishStagedClip(upload.uploadId, ...texts))
    // Without an answer, or with the id returned, the post may exist, and a direct upload could
    // make a second one. The id is kept for another try.
    if (!answer || answer.ok || answer.uploadId) {
      upload.uploadId = answer?.uploadId ?? upload.uploadId
      return outcomeOf(answer)
    }
    Object.assign(upload, { state: 'failed', uploadId: undefined, failure: answer })
  }
  // Asked again, because the player may have changed while the publishing was awaited.
  const reason = isSamePlayer() ? reasonAgainstDirect(clip, upload) : refused('error')
  if (reason) return reason
  onDirect()
  return outcomeOf(await answered(local.uploadClip(clip.filePath, ...texts)))
}
