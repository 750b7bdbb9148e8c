/*
 * Keeps failed clips in a JSON file until they have been sent. Each change goes through `update`,
 * which applies a function to the current records, then drops the sent ones and trims the rest;
 * reads come straight from `file.current`. Dismissing a failure only stops the prompt: the record
 * stays in `unsent` until it is marked sent, cleared or pushed out by newer ones.
 */
import { randomUUID } from 'node:crypto'
import { arch, platform, release } from 'node:os'
import { join } from 'node:path'
import { z } from 'zod'
import { createJsonFile } from '../../files/json-file.ts'
import { logTail, type LogEntry } from './log-ring.ts'

const MOST_RECORDS = 8

/** One clip that could not be saved. */
const failureRecord = z.looseObject({
  id: z.string(),
  reason: z.string(),
  occurredAt: z.string(),
  logTail: z.array(z.object({ at: z.string(), level: z.string(), message: z.string() })).catch([]),
  sentAt: z.string().optional(),
  dismissedAt: z.string().optional(),
})
type FailureRecord = z.infer<typeof failureRecord>

/**
 * Falls back to an empty list at both levels, so content of the wrong shape parses as no records
 * instead of throwing.
 */
const storedRecords = z.object({ records: z.array(z.unknown()).catch([]) }).catch({ records: [] })

/** The failures that haven't been reported yet, newest last. */
export interface FailureStore {
  /** Undefined when it could not be kept. */
  record(
    fields: { reason: string } & Record<string, unknown>,
    entries: readonly LogEntry[],
  ): Promise<FailureRecord | undefined>
  unsent(): readonly FailureRecord[]
  /** Whether there is a failure that the player hasn't dismissed. */
  hasPrompt(): boolean
  markSent(ids: readonly string[]): Promise<void>
  dismissAll(): Promise<void>
  clear(): Promise<void>
}

export function createFailureStore({ folder, appVersion }: { folder: string; appVersion: string }): FailureStore {
  const file = createJsonFile({
    path: join(folder, 'clip-diagnostics.json'),
    parse(stored) {
      // Checks each record by itself, so a malformed one drops out alone and the others stay.
      const records = storedRecords.parse(stored).records.flatMap((each) => failureRecord.safeParse(each).data ?? [])
      return { version: 1, records }
    },
    empty: () => ({ version: 1, records: [] as FailureRecord[] }),
    warn(message, error, during) {
      const trouble = during === 'write' ? 'could not persist clip failure store' : 'could not read clip failure store'
      console.warn(`[diagnostics] ${trouble}: ${message}`, error)
    },
  })
  const unsent = () => file.current.records.filter(({ sentAt }) => sentAt === undefined)

  // Filters after the change, so a record leaves the file in the same update that gives it
  // `sentAt`. With eight unsent records, a ninth pushes out the first.
  const update = (change: (records: FailureRecord[]) => FailureRecord[]) =>
    file.update(({ records }) => ({
      version: 1,
      records: change(records)
        .filter(({ sentAt }) => sentAt === undefined)
        .slice(-MOST_RECORDS),
    }))

  return {
    async record(fields, entries) {
      // `fields` is spread first, so an `id` or `occurredAt` in it can't replace the ones set
      // here.
      const record: FailureRecord = {
        ...fields,
        appVersion,
        platform: platform(),
        osRelease: release(),
        arch: arch(),
        id: randomUUID(),
        occurredAt: new Date().toISOString(),
        logTail: logTail(entries),
      }
      return (await update((records) => [...records, record])) ? record : undefined
    },
    unsent,
    hasPrompt: () => unsent().some(({ dismissedAt }) => dismissedAt === undefined),
    async markSent(ids) {
      const sentAt = new Date().toISOString()
      await update((records) => records.map((record) => (ids.includes(record.id) ? { ...record, sentAt } : record)))
    },
    async dismissAll() {
      const dismissedAt = new Date().toISOString()
      // The record is spread last, so one that was dismissed earlier keeps its first time.
      await update((records) => records.map((record) => ({ dismissedAt, ...record })))
    },
    async clear() {
      await update(() => [])
    },
  }
}
