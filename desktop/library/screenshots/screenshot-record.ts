import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { cleanGameTitle } from '../../../shared/game-title.ts'
import type { ScreenshotRecord } from '../../../shared/records/library.ts'
import { fingerprint } from '../../files/file-print.ts'
import { fileVersion, mediaUrl } from '../../files/media-url.ts'
import { ofOtherPlayer } from '../library-core.ts'
import { pathId } from '../sources/clip-source.ts'

/** What is stored of a screenshot. */
export interface StoredScreenshot {
  filePath: string
  /** The account that was signed in when it was taken; screenshots without one count for every account. */
  owner?: string
  game: string
  capturedAt: string
  width: number
  height: number
  fileSize: number
  processName?: string
  windowTitle?: string
  /** The game's executable. */
  program?: string
  gamePicked?: true
  /** Found in the folder, not taken by Kestova. */
  backfilled?: true
  title?: string
  /** Counts the pictures that took the first one's place. */
  rev?: number
}

const text = z.string().min(1).optional().catch(undefined)
const onlyTrue = z.literal(true).optional().catch(undefined)
const whole = z.int().min(0).catch(0)
const storedScreenshot = z.looseObject({
  filePath: z.string().min(1),
  owner: text,
  game: z.string().catch('Unknown'),
  capturedAt: z.string().catch(''),
  width: whole,
  height: whole,
  fileSize: whole,
  processName: text,
  windowTitle: text,
  program: text,
  gamePicked: onlyTrue,
  backfilled: onlyTrue,
  title: text,
  rev: z.int().min(0).optional().catch(undefined),
})
/** Drops what is not valid; nothing for what names no file. */
export function parseScreenshot(stored: unknown): StoredScreenshot | undefined {
  const { data } = storedScreenshot.safeParse(stored)
  return data && (defined(data) as StoredScreenshot)
}

export const screenshotId = (path: string) => pathId('snip-', path)

/** Not taken with Kestova, as far as one can tell. */
export const isPlaceholder = ({ backfilled, game, processName, windowTitle }: StoredScreenshot) =>
  backfilled === true || (game === 'Unknown' && !processName && !windowTitle)

/** Whether the record holds nothing that the player has written or chosen. */
export const isUntouched = (stored: StoredScreenshot): boolean =>
  isPlaceholder(stored) && !stored.title && !stored.gamePicked

/** Changes also when another program has painted over the picture. */
function versionOf({ filePath, rev = 0 }: StoredScreenshot): string {
  const print = fingerprint(filePath)
  return print ? `${rev}-${fileVersion(print)}` : String(rev)
}

/** `account` is the one that is signed in now. */
export const recordOf = (stored: StoredScreenshot, account: string | undefined): ScreenshotRecord =>
  defined({
    id: screenshotId(stored.filePath),
    kind: 'snip' as const,
    filePath: stored.filePath,
    mediaUrl: mediaUrl(stored.filePath, versionOf(stored)),
    game: stored.gamePicked ? stored.game : cleanGameTitle(stored.game) || stored.game,
    title: stored.title,
    capturedAt: stored.capturedAt,
    width: stored.width,
    height: stored.height,
    fileSize: stored.fileSize,
    processName: stored.processName,
    windowTitle: stored.windowTitle,
    ofOtherPlayer: ofOtherPlayer(stored.owner, account),
  })
