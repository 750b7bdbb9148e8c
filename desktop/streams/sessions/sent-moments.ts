/*
 * Turns moments and facts of a recording into what the service takes, without sending anything.
 * Both kinds of moments are placed on the clock of the stream first, and those that fall outside
 * it are left out. Texts, payloads and durations are held to upper limits.
 */
import { defined } from '../../../shared/defined.ts'
import { clampText } from '../../../shared/moments.ts'
import type { SocialMoment, VodMoment, VodRecord } from '../../../shared/records/vod.ts'
import { vodDurationSec, vodOffsetToWallMs } from '../../../shared/vod-timeline.ts'

/** A recording's moments and facts, as the service takes them. */

const MAX_OFFSET_MS = 7 * 24 * 3600_000
const MAX_PAYLOAD = 4000
const MAX_GAMES = 20

const SOURCES = { gep: 'GEP', 'twitch-marker': 'TWITCH_MARKER', hotkey: 'HOTKEY' } as const
const STATES = { ready: 'READY', failed: 'FAILED', recording: 'RECORDING', processing: 'PROCESSING' } as const

/** Where a moment lies in the stream; nothing for what cannot belong to it. */
function placeInStream(atMs: number | undefined, startedMs: number) {
  // A missing time becomes NaN, which fails both comparisons. With a start at 1000, a moment at
  // 3500 lies at 2500; one before the start, or more than seven days after it, gets no place.
  const offsetMs = (atMs ?? Number.NaN) - startedMs
  return atMs !== undefined && offsetMs >= 0 && offsetMs <= MAX_OFFSET_MS
    ? { occurredAt: new Date(atMs).toISOString(), offsetMs: Math.round(offsetMs) }
    : undefined
}

function payloadOf({ owGameId, context }: VodMoment) {
  const payload = JSON.stringify(defined({ owGameId, ...context }))
  // A payload that is too long is dropped whole, because JSON cut short could not be read. The
  // moment itself still goes out.
  return payload === '{}' || payload.length > MAX_PAYLOAD ? undefined : payload
}

export const sentMoments = (moments: readonly VodMoment[], startedMs: number) =>
  moments.flatMap((moment) => {
    const place = placeInStream(moment.atMs, startedMs)
    return place
      ? defined({
          externalId: clampText(moment.externalId, 120),
          source: SOURCES[moment.source],
          ...place,
          kind: clampText(moment.category, 48),
          label: moment.label ? clampText(moment.label, 200) : undefined,
          payload: payloadOf(moment),
        })
      : []
  })

export const sentSocialMoments = (moments: readonly SocialMoment[], { segments }: VodRecord, startedMs: number) =>
  moments.flatMap(({ id, offsetMs, durationMs, score, category: kind }) => {
    // The offset counts within the video, so it is turned into wall time by the segments before it
    // is measured against the start of the stream.
    const place = placeInStream(vodOffsetToWallMs(segments, offsetMs), startedMs)
    // Three decimals are kept: 0.87654 becomes 0.877.
    const payload = JSON.stringify({ durationMs, score: Math.round(score * 1000) / 1000 })
    return place ? { externalId: clampText(id, 120), source: 'SOCIAL' as const, ...place, kind, payload } : []
  })

export function sessionUpdate({ state, segments, gameNames, platform }: VodRecord) {
  // Repeated and blank names go before the cut, so they take none of the 20 places.
  const games = [...new Set(gameNames)].filter((name) => name.trim() !== '').slice(0, MAX_GAMES)
  return defined({
    status: STATES[state],
    durationSec: Math.min(Math.round(vodDurationSec(segments)), MAX_OFFSET_MS / 1000),
    gameNames: games.length > 0 ? games.map((name) => clampText(name, 100)) : undefined,
    platform: platform === 'twitch' ? ('TWITCH' as const) : undefined,
  })
}
