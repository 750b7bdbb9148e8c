/*
 * Finds out why required packages did not load. startLoadDiagnosis() collects package events in
 * three sets, and when its timer fires, look() reads the package manager's state if something is
 * missing. diagnose() then turns sets, stop reason and state into one cause and a message, which
 * are logged and handed to `onDiagnosis`. It tests the causes in a fixed order, and the first that
 * fits wins.
 */
import type { PackageSet } from '../../platform/game-platform.ts'
import type { PackageManagerState } from './package-manager-log.ts'
import { subscribe } from './subscribe.ts'

const DIAGNOSIS_MS = 90_000
const STATE_LIMIT_MS = 5000
const REQUIRED = ['gep', 'overlay', 'recorder']

type LoadCause =
  | 'all-ready'
  | 'failed-to-initialize'
  | 'verification-stopped'
  | 'owepm-disabled'
  | 'awaiting-download'
  | 'stalled-before-load'
  | 'stalled-mid-load'

export interface LoadDiagnosis {
  cause: LoadCause
  /**
   * Empty exactly when the cause is 'all-ready'.
   */
  missing: readonly string[]
  message: string
}

/** What packages have reported since the start. */
export interface LoadProgress {
  loading: ReadonlySet<string>
  ready: ReadonlySet<string>
  failed: ReadonlySet<string>
}

/** Says which packages are missing, and why as far as can be told. */
export function diagnose(
  { loading, ready, failed }: LoadProgress,
  stopReason: string | undefined,
  { run, packagesDownloaded }: PackageManagerState = {},
): LoadDiagnosis {
  // Only `ready` counts as loaded: a package that began loading or failed is still missing.
  const missing = REQUIRED.filter((name) => !ready.has(name))
  const names = missing.join(', ')
  const because = (cause: LoadCause, message: string): LoadDiagnosis => ({ cause, missing, message })

  if (missing.length === 0) return because('all-ready', 'all Overwolf packages loaded')
  const broken = missing.filter((name) => failed.has(name))
  if (broken.length > 0)
    return because(
      'failed-to-initialize',
      `${broken.join(', ')} failed to initialize: owepm let the package through and the package itself refused to ` +
        'start, which is a package or runtime fault',
    )
  // With `gep` loading, `overlay` ready and nothing heard of `recorder`, the message says that
  // `gep` stalled and that `recorder` never started. Packages that are not required also count
  // here as a sign that loading had begun.
  if (loading.size > 0 || ready.size > 0) {
    const begun = missing.filter((name) => loading.has(name))
    const silent = missing.filter((name) => !loading.has(name))
    const parts = [
      ...(begun.length > 0 ? [`${begun.join(', ')} started loading and stalled`] : []),
      ...(silent.length > 0 ? [`${silent.join(', ')} never started, while its siblings did`] : []),
    ]
    return because(
      'stalled-mid-load',
      `${parts.join('; ')}. Other packages got through, so this is a download or package-server problem.`,
    )
  }
  // From here on no package has begun to load, so the cause must come from the package manager
  // itself. A known stop reason goes before anything found in its state.
  if (stopReason !== undefined)
    return because(
      'verification-stopped',
      `${names} never started loading: owepm's start-up verification stopped it (${stopReason}). This happens when ` +
        'Kestova starts without a network connection. owepm does not retry by itself; it is relaunched once this ' +
        'machine is online.',
    )
  if (run?.disabled !== undefined)
    return because(
      'owepm-disabled',
      `${names} never started loading: owepm was disabled for this run ("${run.disabled}"). This is the platform's ` +
        'remote configuration or a staged roll-out, and a relaunch will not change it.',
    )
  // Compared with false on purpose: undefined means that the state could not be read, and that
  // case falls through to the last cause.
  if (packagesDownloaded === false)
    return because(
      'awaiting-download',
      `${names} never started loading, and owepm has not downloaded them yet. A first launch downloads the packages ` +
        "before loading any, so a slow or blocked download looks like this; owepm's own log follows when it could " +
        'be read.',
    )
  return because(
    'stalled-before-load',
    `${names} never started loading: owepm stalled before loading anything` +
      `${packagesDownloaded ? ', with the packages already on disk' : ''}. It is relaunched once, and its own log follows.`,
  )
}

const note = (names: Set<string>) => (_event: object, name: unknown) => {
  if (typeof name === 'string') names.add(name)
}

/** Checks once, some time after the start, whether every package has loaded. Returns a function that cancels this. */
export function startLoadDiagnosis(options: {
  packages: PackageSet
  stopReason: () => string | undefined
  readState: () => Promise<PackageManagerState>
  onDiagnosis: (diagnosis: LoadDiagnosis) => void
}): () => void {
  const { packages, stopReason, readState, onDiagnosis } = options
  const progress = { loading: new Set<string>(), ready: new Set<string>(), failed: new Set<string>() }
  const unsubscribe = [
    subscribe(packages, 'loading', note(progress.loading)),
    subscribe(packages, 'ready', note(progress.ready)),
    subscribe(packages, 'failed-to-initialize', note(progress.failed)),
  ]
  const stopListening = () => unsubscribe.forEach((stop) => stop())
  let isCancelled = false

  async function look() {
    // Stops first, so that the sets cannot change while the state is being read and the diagnosis
    // fits the check below.
    stopListening()
    const isComplete = REQUIRED.every((name) => progress.ready.has(name))
    const state = isComplete ? undefined : await withinLimit(readState())
    // Cancelling during the wait comes too late for clearTimeout(), so the flag is what keeps this
    // from reporting.
    if (isCancelled) return
    const diagnosis = diagnose(progress, stopReason(), state)
    if (diagnosis.cause === 'all-ready') console.log(`[ow-packages] ${diagnosis.message}`)
    else console.warn(`[ow-packages] ${diagnosis.message}`)
    for (const line of state?.run?.notable ?? []) console.warn(`[owpm] ${line}`)
    onDiagnosis(diagnosis)
  }

  // `unref` lets the program exit without waiting for the diagnosis.
  const timer = setTimeout(() => void look(), DIAGNOSIS_MS).unref()
  return () => {
    isCancelled = true
    clearTimeout(timer)
    stopListening()
  }
}

/**
 * A failed or slow reading gives undefined, so the diagnosis still comes, at most about five
 * seconds later and with less detail. The timer is left running when the state arrives first, but
 * it does not keep the process alive.
 */
const withinLimit = (state: Promise<PackageManagerState>) =>
  Promise.race([
    state.catch(() => undefined),
    new Promise<undefined>((giveUp) => void setTimeout(() => giveUp(undefined), STATE_LIMIT_MS).unref()),
  ])
