import type { ClipHandles } from '../../../shared/game-events/title-records.ts'
import { HELD_MS } from './burst-order.ts'

/** How a title's events lag behind play, and how much play its clips keep. Measured title by title. */
interface TitleOffsets {
  detectionLeadMs?: number
  handles?: Pick<ClipHandles, 'preSec' | 'postSec'>
}

const DETECTION_LEAD_MS = 1_000
const STREAM_LEAD_MS = 500

const titles: Readonly<Record<string, TitleOffsets>> = {}

/** How long after a moment of play its event arrives. */
export const detectionLeadMs = (owGameId: string) => titles[owGameId]?.detectionLeadMs ?? DETECTION_LEAD_MS
/** How long after a moment of play it is known, at the latest. */
export const knownAfterMs = (owGameId: string) => detectionLeadMs(owGameId) + HELD_MS
/** How long after a moment of a stream recording its event arrives. */
export const streamLeadMs = (owGameId: string) => titles[owGameId]?.detectionLeadMs ?? STREAM_LEAD_MS
export const measuredHandles = (owGameId: string) => titles[owGameId]?.handles
