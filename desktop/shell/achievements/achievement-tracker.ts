/*
 * Keeps one progress record in a JSON file and reports each account's totals to the service. A
 * deed goes through record() into that file, and a timer then leads to flush(), which repeats
 * report() while something was accepted or another flush came in. Edits go through change(), which
 * builds on the newest record even when it is not on disk yet. When a session begins, work done
 * signed out is adopted first, the library is credited after a delay, and only then does that path
 * flush.
 */
import { join as joinPath } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { createJsonFile } from '../../files/json-file.ts'
import type { ServiceApi } from '../../service/service-api.ts'
import { add, changes, deedsOf, isSame, join, noDeeds, type Deeds } from './deeds.ts'
import { accountIn, adopt, newProgress, parseProgress, withAccount, type Progress } from './progress.ts'

const REQUEST_TIMEOUT_MS = 8000
const TOO_MANY_REQUESTS = 429

const usualDelays = {
  /** Between a change and its report, so that several are reported together. */
  sendMs: 3000,
  retryMs: 300_000,
  /** Delayed, because reading the library would slow down the program's start. */
  creditMs: 20_000,
}

/** Counts what players do on this machine and reports it to the service, which gives the achievements. */
export interface AchievementTracker {
  recordClip(): void
  recordSnip(): void
  /** `account` is the one that began the render: another player may have signed in by its end. */
  recordStyledRender(account?: string): void
  recordStyleSaved(): void
  recordVodExported(): void
  /** Somebody may be signed in now. */
  sessionAvailable(): void
  /** Reports now. */
  flush(): Promise<void>
}

export function createAchievementTracker(options: {
  folder: string
  service: Pick<ServiceApi, 'isSignedIn' | 'call'>
  accountKey: () => string | undefined
  /** Counts the work that the library already holds. */
  credit: () => Promise<Omit<Deeds, 'vodExported'>>
  delays?: typeof usualDelays
}): AchievementTracker {
  const { folder, service, accountKey, credit, delays = usualDelays } = options
  // What the service accepted during this run, by account key. It holds even if saving `reported`
  // fails, so the same totals are not sent again.
  const accepted = new Map<string, Deeds>()
  /** The newest record, while it is still being written. */
  let unsaved: Progress | undefined
  let writeError: unknown
  let sendTimer: NodeJS.Timeout | undefined
  let sending: Promise<void> | undefined
  let isAskedAgain = false
  let isFailing = false

  const file = createJsonFile<Progress>({
    path: joinPath(folder, 'achievement-progress.json'),
    parse: parseProgress,
    empty: newProgress,
    warn(message, error, during) {
      // Kept for change(), which knows whether the edit was made and words its warning
      // accordingly.
      if (during === 'write') writeError = error
      else console.warn(`[achievements] ${message}`, error)
    },
  })
  const read = () => unsaved ?? file.current

  async function change(edit: (now: Progress) => Progress) {
    let next: Progress | undefined
    // `??=` keeps the first result should the callback run again, so that an addition is not
    // counted twice. Setting `unsaved` here lets read() and the next edit see the result before
    // the write ends.
    const isSaved = await file.update((now) => (unsaved = next ??= edit(unsaved ?? now)))
    // A later change may have replaced `unsaved` meanwhile, and then it must stay. After a failed
    // write it stays too, so the next change builds on it and writes it along.
    if (isSaved && unsaved === next) unsaved = undefined
    if (isSaved) return
    if (next) console.warn('[achievements] could not save progress', writeError)
    else console.warn('[achievements] progress file unreadable, skipping save', writeError)
  }

  async function record(done: Partial<Deeds>, account?: string) {
    try {
      const key = account ?? accountKey()
      const deed = { ...noDeeds, ...done }
      // Adding and adopting are one edit: with 2 clips unattributed and 5 in the account, one more
      // clip gives 8 there and leaves none unattributed.
      await change((now) => {
        const counted = { ...now, unattributed: add(now.unattributed, deed) }
        return key === undefined ? counted : adopt(counted, key)
      })
      schedule(delays.sendMs)
    } catch (error) {
      console.warn('[achievements] could not record progress', error)
    }
  }

  async function creditLibrary() {
    const key = accountKey()
    if (key === undefined || read().creditClaimed) return
    const library = await credit().catch((error: unknown) => {
      console.warn('[achievements] could not read the library', error)
    })
    await change((now) => {
      const adopted = adopt(now, key)
      // Asked again inside the edit, because the credit may have been claimed while the library
      // was being read. If that reading failed, the claim stays open for a later session.
      if (!library || now.creditClaimed) return adopted
      const account = accountIn(adopted, key)
      // The larger number wins, as the library may hold clips that were counted already: 5 counted
      // and 12 found give 12, not 17.
      const credited = join(account, { ...library, vodExported: false }, Math.max)
      const backfill = !isSame(account, credited)
      return { ...withAccount(adopted, key, { ...account, ...credited, backfill }), creditClaimed: true }
    })
  }

  async function welcomeAccount() {
    const key = accountKey()
    if (key === undefined) return
    if (!isSame(read().unattributed, noDeeds)) await change((now) => adopt(now, key))
    if (read().creditClaimed) return
    await delay(delays.creditMs, undefined, { ref: false })
    await creditLibrary()
  }

  /** Starts the timer unless it runs already, so that later changes are reported together with the first. */
  function schedule(afterMs: number) {
    sendTimer ??= setTimeout(() => {
      sendTimer = undefined
      void flush()
    }, afterMs).unref()
  }

  // Only the first failure of a series is logged; the next accepted report ends the series.
  function noteFailure(reason: string) {
    if (!isFailing) console.warn('[achievements] report failed', reason)
    isFailing = true
    schedule(delays.retryMs)
  }

  /** True when something was reported, and there may be more by now. */
  async function report(): Promise<boolean> {
    const key = accountKey()
    const { deviceId, accounts } = read()
    const account = key === undefined ? undefined : accounts[key]
    if (!service.isSignedIn() || key === undefined || !account) return false
    const deeds = deedsOf(account)
    const before = accepted.get(key) ?? account.reported ?? noDeeds
    if (isSame(deeds, before)) return false

    const backfill = account.backfill === true
    // Sends new totals, not differences: going from 5 clips to 7 sends `clips: 7`, and unchanged
    // fields are left out.
    const body = { deviceId, ...changes(deeds, before), backfill }
    const answer = await service.call('POST /api/achievements/progress', { body }, { timeoutMs: REQUEST_TIMEOUT_MS })
    if (!answer.ok) {
      const { status, message } = answer
      if (status === TOO_MANY_REQUESTS) schedule(delays.sendMs)
      else noteFailure(status === 0 ? message : `HTTP ${status}`)
      return false
    }
    isFailing = false
    accepted.set(key, deeds)
    await change((now) => {
      // The account is read anew, since deeds may have been added during the call; only what was
      // sent becomes `reported`. A credit made during the call was not flagged in the body, so its
      // flag stays for the next report.
      const { backfill: isOwed, ...rest } = accountIn(now, key)
      return withAccount(now, key, { ...rest, reported: deeds, ...(isOwed && !backfill && { backfill: true }) })
    })
    return true
  }

  async function reportAll() {
    try {
      do {
        // Cleared before the report, so that a flush() during it causes another round.
        isAskedAgain = false
      } while ((await report()) || isAskedAgain)
    } catch (error) {
      console.warn('[achievements] report failed', error)
    }
  }

  function flush() {
    isAskedAgain = true
    sending ??= reportAll().finally(() => (sending = undefined))
    return sending
  }

  return {
    recordClip: () => void record({ clips: 1 }),
    recordSnip: () => void record({ snips: 1 }),
    recordStyledRender: (account) => void record({ styledRenders: 1 }, account),
    recordStyleSaved: () => void record({ styleSaved: true }),
    recordVodExported: () => void record({ vodExported: true }),
    sessionAvailable() {
      void welcomeAccount()
        .catch((error: unknown) => console.warn('[achievements] could not adopt progress', error))
        .then(flush)
    },
    flush,
  }
}
