import type { ChildProcess } from 'node:child_process'
import type { Readable } from 'node:stream'
import { isDeepStrictEqual } from 'node:util'
import type { PictureFinder, SeenPicture } from './picture-source.ts'
import type { Tape } from './tape.ts'

const LOOK_EVERY_MS = 150
const FIRST_PICTURE_TIMEOUT_MS = 10_000
const STALLED_AFTER_MS = 3_000
/** A game that has drawn nothing for this long counts as standing still. */
const STILL_AFTER_MS = 500

interface PictureRunOptions {
  /** What the tool records. */
  picture: SeenPicture
  tool: Pick<ChildProcess, 'kill'> & { readonly stdout: Readable }
  /** Resolves when the tool has ended. */
  ended: Promise<unknown>
  tape: Tape
  findPicture: PictureFinder['find']
  /** The tape has got its first picture. */
  onFirstPicture(): void
}

export interface PictureRun {
  /** Ends the tool, because another one is to follow at once. */
  replace(): void
  /** Gets a new picture of a window that stands still. To be called before a cut. */
  renewIfStill(): void
  /** Resolves when the tool has ended, with whether it has delivered any picture. */
  readonly hadPicture: Promise<boolean>
}

/**
 * Puts the pictures of a media tool on the tape. Ends the tool when it delivers none any more, or when what it records
 * has changed its place or size.
 */
export function followPictureRun(options: PictureRunOptions): PictureRun {
  const { picture, tool, ended, tape, findPicture, onFirstPicture } = options
  const { asksWindow } = picture.way
  // Counts attempts instead of time: after a few busy seconds, pictures may have come that this process hasn't read
  // yet.
  let looksLeft = FIRST_PICTURE_TIMEOUT_MS / LOOK_EVERY_MS
  let seen: SeenPicture | undefined = picture
  let hasPicture = false
  let wroteAtMs = 0
  /** Another run follows, so that cuts that wait for more pictures can go on waiting. */
  let hasNext = false

  function end({ goesOn }: { goesOn: boolean }, by?: NodeJS.Signals) {
    hasNext ||= goesOn
    tool.kill(by)
  }

  /** A window that doesn't change sends no pictures. A new run gets one all the same, and nothing is missed in between. */
  const renew = () => end({ goesOn: asksWindow && hasPicture }, 'SIGKILL')

  async function look() {
    looksLeft -= 1
    if (looksLeft < 0) renew()
    const now = await findPicture().catch(() => undefined)
    // While a window is being resized, its size changes all the time. Only a size that was seen twice counts.
    if (!isDeepStrictEqual(now, picture) && isDeepStrictEqual(now, seen)) end({ goesOn: now !== undefined })
    seen = now
  }
  const looking = setInterval(() => void look(), LOOK_EVERY_MS)

  tape.pictures.beginStream()
  tool.stdout.on('data', (chunk: Buffer) => {
    hasPicture = true
    wroteAtMs = performance.now()
    tape.isSeeing = true
    looksLeft = STALLED_AFTER_MS / LOOK_EVERY_MS
    const wasEmpty = !tape.pictures.span
    tape.pictures.write(chunk)
    if (wasEmpty && tape.pictures.span) onFirstPicture()
  })

  async function untilEnded() {
    await ended.finally(() => clearInterval(looking))
    if (!hasNext) tape.isSeeing = false
    return hasPicture
  }

  return {
    replace: () => end({ goesOn: true }),
    renewIfStill() {
      if (asksWindow && hasPicture && performance.now() - wroteAtMs > STILL_AFTER_MS) renew()
    },
    hadPicture: untilEnded(),
  }
}
