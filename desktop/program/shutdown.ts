import { setTimeout as delay } from 'node:timers/promises'

const RELEASE_LIMIT_MS = 8000
/** How long services may take to tell others that the player has gone. */
const FAREWELL_LIMIT_MS = 1000

/** What stops at once, in the order in which the services lean on each other. */
const SERVICES = [
  'hotkeys',
  'gameMonitor',
  'discord',
  'nowPlaying',
  'packageWatchdog',
  'gameEvents',
  'overlay',
  'captureBanners',
  'snipOverlay',
  'facecam',
  'voiceClip',
  'streams',
  'obs',
  'transcriptions',
  'library',
  'tray',
] as const

/** Those whose own programs hold files for a moment longer. */
const PROGRAMS = ['sidecar', 'padMonitor', 'recorder'] as const

/** How everything ends. Each part of the program gives the steps of its own services as `stops`. */
export type StopSteps = Record<(typeof SERVICES)[number], () => unknown> &
  Record<(typeof PROGRAMS)[number], () => Promise<void> | undefined> & {
    /** Kills the programs that read, cut and render clips. */
    mediaJobs: () => void
    /** Waits until all records are on the disk. */
    records: () => Promise<void>
    platform: () => Promise<void>
  }

/** Makes the compiler refuse a step that isn't listed above. One that is missing it refuses anyway. */
type NoOtherSteps<Steps> = { [Name in Exclude<keyof Steps, keyof StopSteps>]: never }

/** A step that fails holds up none of the others. */
async function attempt(step: () => unknown, complaint: string) {
  try {
    await step()
  } catch (error) {
    console.warn(`[shutdown] ${complaint}`, error)
  }
}

/** Ends every service, and waits until no child program holds a file, so that the program can be replaced. */
export async function stopServices<Steps extends StopSteps>(steps: Steps & NoOtherSteps<Steps>): Promise<void> {
  const farewells = SERVICES.map((name) => attempt(steps[name], `${name} did not stop cleanly`))
  const released = ([...PROGRAMS, 'mediaJobs', 'records'] as const).map((name) =>
    attempt(steps[name], 'releasing the install dir handles failed'),
  )
  await Promise.all([
    Promise.race([Promise.all(farewells), delay(FAREWELL_LIMIT_MS, undefined, { ref: false })]),
    Promise.race([Promise.all(released), delay(RELEASE_LIMIT_MS, undefined, { ref: false })]),
  ])
  await steps.platform()
}
