/*
 * Turns a stream's journal into the story of its recording: wall-clock times become offsets in the
 * segments, and what wasn't recorded is dropped. Kills that remain are then searched for streaks,
 * which join the list as moments of their own. Games come from the journal's game lines, or else
 * from the names found with the moments. It keeps no state and writes nothing, so it can be run
 * again for the same journal.
 */
import { defined } from '../../../shared/defined.ts'
import { catalogueTitle } from '../../../shared/game-events/catalogue.ts'
import { isToldWith, killStreaks } from '../../../shared/game-events/kill-streaks.ts'
import type { VodMoment, VodRecord } from '../../../shared/records/vod.ts'
import { gameSpans, gameSpansFromStart, regionTimeline, wallMsToVodOffsetStrict } from '../../../shared/vod-timeline.ts'
import type { StreamStory } from '../vods/recording-import.ts'
import type { NotedMoment } from './journal-lines.ts'
import type { JournalSession } from './stream-journal.ts'

/** The place in the journal distinguishes moments of the same time. */
const externalIdOf = (atMs: number, category: string, place: number) => `gep:${atMs}:${category}:${place}`

const vodMoment = ({ atMs, category, label, owGameId, context }: NotedMoment, place: number, offsetMs: number) =>
  defined({
    externalId: externalIdOf(atMs, category, place),
    atMs,
    offsetMs,
    category,
    source: 'gep' as const,
    label,
    owGameId: owGameId || undefined,
    context,
  })

/**
 * Stable, so a streak that is appended after the kills follows the kill whose offset it shares.
 */
const inOrder = (moments: readonly VodMoment[]) => moments.toSorted((a, b) => a.offsetMs - b.offsetMs)

/** Places what was noted during a stream on its recording. */
export function storyFrom(
  journal: JournalSession,
  { segments, gameNames: knownNames }: Pick<VodRecord, 'segments' | 'gameNames'>,
  leastKills: (owGameId: string) => number,
): StreamStory {
  // Moments of a game that has neither a noted name nor one in the catalogue are left out here,
  // but still count as moments.
  const named = journal.moments.flatMap(({ atMs, gameName, owGameId }) => {
    const name = gameName ?? catalogueTitle(owGameId)?.name
    return name === undefined ? [] : [{ atMs, gameName: name }]
  })
  // `place` is the position in the whole journal, taken before unrecorded moments drop out. The
  // external ids therefore don't shift when the segments cover more or less of the stream.
  const recorded = journal.moments
    .flatMap((noted, place) => {
      const offsetMs = wallMsToVodOffsetStrict(segments, noted.atMs)
      return offsetMs === undefined ? [] : [{ ...noted, place, moment: vodMoment(noted, place, Math.round(offsetMs)) }]
    })
    .toSorted((a, b) => a.moment.offsetMs - b.moment.offsetMs)
  // Kills without a game id can't be assigned to a game's streak. They stay in the story as single
  // kills.
  const kills = recorded.filter(({ category, owGameId }) => category === 'kill' && owGameId)
  const streaks = killStreaks(kills, leastKills).flatMap(({ category, kill, kills: row }) => {
    const isTold = recorded.filter(({ owGameId }) => owGameId === kill.owGameId).some(isToldWith(kill))
    // A multikill is skipped if a recorded moment of the same game already tells of it. Other
    // kinds of streak are kept regardless.
    if (category === 'multikill' && isTold) return []
    // The streak takes over the time and offset of its kill but not the label, which describes the
    // single kill. Its id has the new category, so `gep:5000:kill:2` and `gep:5000:multikill:2`
    // can stand side by side.
    const { label: _, ...moment } = kill.moment
    const context = { ...moment.context, multikillCount: row.length }
    return { ...moment, category, context, externalId: externalIdOf(kill.atMs, category, kill.place) }
  })

  const games = journal.games.length > 0 ? gameSpans(segments, journal.games) : gameSpansFromStart(segments, named)
  // If no span could be placed on the recording, the names noted with the moments still count.
  const names = games.length > 0 ? games.map(({ name }) => name) : named.map(({ gameName }) => gameName)
  // Known names come first and duplicates go. The facecam key is absent when no change was noted,
  // instead of holding an empty timeline.
  return {
    startedMs: journal.startedMs,
    endedMs: journal.endedMs,
    moments: inOrder([...recorded.map(({ moment }) => moment), ...streaks]),
    games,
    gameNames: [...new Set([...knownNames, ...names])],
    ...(journal.facecam.length > 0 && { facecam: regionTimeline(segments, journal.facecam) }),
  }
}
