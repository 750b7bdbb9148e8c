import { join } from 'node:path'
import { z } from 'zod'
import { createJsonFile, type JsonFile } from '../../files/json-file.ts'

const session = z.object({
  id: z.string().min(1),
  startedMs: z.number(),
  /** Null while it is live. */
  endedMs: z.number().nullable(),
})
export type StreamSession = z.output<typeof session>

const written = z.object({
  files: z.array(z.object({ path: z.string().nullable(), t0Ms: z.number() })).min(1),
  /** One that lasts has no end, which JSON writes as null. */
  pauses: z.array(
    z.object({
      fromMs: z.number(),
      untilMs: z
        .number()
        .nullable()
        .transform((untilMs) => untilMs ?? Infinity),
    }),
  ),
})
/** The files and pauses of a recording so far. */
export type WrittenRecording = z.output<typeof written>

const lastSeen = z.object({
  atMs: z.number(),
  /** The stream that was live. */
  session: session.optional(),
  recording: written
    .extend({
      startedByKestova: z.boolean(),
      session: session.optional(),
      /** Listeners have been told that it isn't followed any more. */
      isTold: z.boolean().optional(),
    })
    .optional(),
  recordDirectory: z.string().optional(),
})

/** What OBS was doing at the last contact. */
export type LastSeenBroadcast = z.output<typeof lastSeen>

/** Stores this on the disk, because OBS goes on streaming and recording when this program restarts. */
export type BroadcastMemory = Pick<JsonFile<LastSeenBroadcast>, 'current' | 'write'>

export const createBroadcastMemory = ({ folder }: { folder: string }): BroadcastMemory =>
  createJsonFile<LastSeenBroadcast>({
    path: join(folder, 'kestova-broadcast.json'),
    parse: (stored) => lastSeen.catch({ atMs: 0 }).parse(stored),
    empty: () => ({ atMs: 0 }),
    warn: (message, error) => console.warn(`[obs] ${message}`, error),
  })
