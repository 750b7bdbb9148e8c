/*
 * Picks the next stream from a schedule and writes stream times as a day or a clock time. The
 * caller passes the current moment to `nextStream`.
 */
import { today } from '../../../../core/time/day.ts'
import type { ScheduledStream } from '../../../../domain/profiles/integration-data.ts'
import { formatTime } from './platform-widget.ts'

type Streams = readonly ScheduledStream[]

/**
 * A time that can't be parsed gives NaN, which fails the comparison in `nextStream`, so such a
 * stream is never picked.
 */
const startOf = ({ startTime }: ScheduledStream) => Date.parse(startTime)

export const nextStream = (streams: Streams, now: Date): ScheduledStream | undefined =>
  streams
    .filter((stream) => !stream.isCanceled && startOf(stream) > now.getTime())
    .toSorted((a, b) => startOf(a) - startOf(b))[0]

/** The day on which a stream starts, in the visitor's time zone. */
export const dayOf = ({ startTime }: ScheduledStream) => today(new Date(startTime))

export const clockTime = (time: string) => formatTime(time, { hour: 'numeric', minute: '2-digit' }) ?? ''
