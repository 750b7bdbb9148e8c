/*
 * Stands in for the recorder, overlay and game event packages, and for the set that holds them, so
 * that tests can run without the real ones. Each factory builds a simple working object around an
 * event emitter and wraps it with withScript, which notes each method call and lets a script hold
 * it open, refuse or delay it. The emit functions beside a package go straight to its emitter,
 * past script and notes, to play the part of the package telling something.
 */
import { EventEmitter } from 'node:events'
import type {
  GameEventPackage,
  OverlayPackage,
  PackageSet,
  RecorderError,
  RecorderInformation,
  RecorderPackage,
} from './game-platform.ts'
import { createSettingsBuilder } from './recorder/settings-builder.ts'

/** What an operation does in place of its work. */
type Behaviour =
  | 'work'
  /** Its promise stays open and its callback is never called. */
  | 'never'
  | { refuse: Error & Partial<RecorderError> }
  /** The work is done, but this much later. */
  | { delayMs: number }

/** Says what the next calls of each operation do; of a list, each call takes the first, and the last one stays. */
export type Script<Package> = { [Operation in keyof Package]?: Behaviour | Behaviour[] }

/**
 * The arguments are kept as they were passed, not copied, so an object that is changed later shows
 * its later state here.
 */
interface Call {
  operation: string
  arguments: readonly unknown[]
}

/** Adds to any package, also to one that really works, a script that a test may change at any time. */
function withScript<Package extends object>(work: Package, script: Script<Package> = {}) {
  const calls: Call[] = []
  // Looks at the script anew for each call, so a change by the test counts from the next call on.
  // An operation that isn't mentioned, or has an empty list, works.
  const next = (operation: keyof Package): Behaviour => {
    const planned = script[operation]
    if (!Array.isArray(planned)) return planned ?? 'work'
    // Shortens the test's own list. With ['never', 'work'] the first call stays open, and the
    // second and all later ones work.
    return (planned.length > 1 ? planned.shift() : planned[0]) ?? 'work'
  }
  const scripted = new Proxy(work, {
    get(target, name) {
      // Getters run on the real object, so their values are current and pass through unscripted,
      // as does anything else that isn't a function.
      const operation = Reflect.get(target, name) as unknown
      if (typeof operation !== 'function' || typeof name !== 'string') return operation
      return (...details: unknown[]) => {
        // Noted before the behaviour is chosen, so calls that are refused or never answered are
        // found here too.
        calls.push({ operation: name, arguments: details })
        const behaviour = next(name as keyof Package)
        // Runs with the real object as "this": if a method calls another one of its own, that
        // inner call is neither noted nor scripted.
        const run = () => Reflect.apply(operation, target, details) as unknown
        if (behaviour === 'work') return run()
        if (behaviour === 'never') return new Promise(() => {})
        // Refusing means a rejected promise, also for an operation that otherwise answers at once;
        // nothing is thrown at the caller.
        if ('refuse' in behaviour) return Promise.reject(behaviour.refuse)
        // The work itself waits, not just its answer: a stopReplays delayed by 50 ms leaves the
        // replays active for that long.
        return new Promise((done) => setTimeout(done, behaviour.delayMs)).then(run)
      }
    },
  })
  return {
    package: scripted,
    script,
    calls,
    /** The arguments of each call of one operation. */
    callsOf: (operation: keyof Package & string) =>
      calls.filter((call) => call.operation === operation).map((call) => call.arguments),
  }
}

export const defaultInformation: RecorderInformation = {
  monitors: [
    { id: 'screen-0', altId: 'screen-0', primary: true, rect: { left: 0, top: 0, width: 1920, height: 1080 } },
  ],
  audio: {
    inputDevices: [{ id: 'microphone', name: 'Microphone', isDefault: true }],
    outputDevices: [{ id: 'speakers', name: 'Speakers', isDefault: true }],
  },
  video: { encoders: [{ type: 'obs_x264', name: 'Software (x264)' }], adapters: [] },
}

export interface ScriptedRecorderOptions {
  script?: Script<RecorderPackage>
  information?: RecorderInformation
  /** The programs that have a window to record. */
  windows?: readonly { pid: number; executable: string; title: string }[]
  /**
   * Lets a test fix the time, and with it the start time that a replay reports.
   */
  now?: () => number
}

/** A recorder that records nothing: a cut answers at once with the path that its file would have. */
export function createScriptedRecorder({
  script = {},
  information = defaultInformation,
  windows = [],
  now = Date.now,
}: ScriptedRecorderOptions = {}) {
  const events = new EventEmitter()
  // Also tells whether the replay buffer runs: undefined means stopped, and a cut is then refused.
  let rootFolder: string | undefined

  const work: RecorderPackage = {
    on: (name, listener) => events.on(name, listener),
    removeListener: (name, listener) => events.removeListener(name, listener),
    removeAllListeners: () => events.removeAllListeners(),
    queryInformation: async () => information,
    // Hands the real settings builder a desktop made of the given information. Windows are
    // numbered by their place in the list and get a size of 1920 × 1080.
    async createSettingsBuilder(options = {}) {
      const { monitors, audio, video } = information
      const desktop = {
        monitors,
        windows: windows.map((window, id) => ({ id, width: 1920, height: 1080, ...window })),
        sounds: { inputs: audio.inputDevices, outputs: audio.outputDevices },
        encoders: video.encoders.map(({ type, name = type }) => ({ type, name })),
      }
      return createSettingsBuilder(options, desktop, () => {})
    },
    async startReplays(options) {
      rootFolder = options.rootFolder
    },
    async stopReplays() {
      rootFolder = undefined
    },
    async adjustReplays() {},
    forgetFailures() {},
    async captureReplay({ fileName, pastDuration }, done) {
      if (rootFolder === undefined) throw new Error('the replay buffer is not active')
      // A cut ends now: with the clock at 1,000,000 and a past duration of 30,000, it starts at
      // 970,000.
      const replay = { duration: pastDuration, startTimeEpoch: now() - pastDuration }
      // The callback runs before the promise of captureReplay resolves.
      done({ filePath: `${rootFolder}/${fileName}.mp4`, ...replay })
    },
    getReplayState: async () => (rootFolder === undefined ? 'stopped' : 'active'),
  }
  return {
    ...withScript(work, script),
    emit: (name: 'stats' | 'error' | 'replays-started', ...details: unknown[]) => events.emit(name, ...details),
    /** The buffer is gone, and nobody was told to stop it. */
    crash() {
      // Cleared first, so that a listener which asks for the state during the event already hears
      // "stopped".
      rootFolder = undefined
      // An emitter throws an "error" event that nobody listens to, which would fail the test at
      // this place.
      if (events.listenerCount('error') > 0) events.emit('error', new Error('the recorder crashed'))
    },
  }
}

export function createScriptedOverlay({
  script = {},
  gameHeight,
}: { script?: Script<OverlayPackage>; gameHeight?: number } = {}) {
  const events = new EventEmitter()
  const windows: { page: string; query: Readonly<Record<string, string>>; shown: boolean; closed: boolean }[] = []
  const work: OverlayPackage = {
    on: (name, listener) => events.on(name, listener),
    removeListener: (name, listener) => events.removeListener(name, listener),
    registerGames() {},
    async createWindow() {
      const state = { page: '', query: {}, shown: false, closed: false }
      // An emitter for each window, so closing one doesn't tell the listeners of another.
      const closed = new EventEmitter()
      // The list holds the very object that the window's methods change, so a test sees loading,
      // showing and closing as they happen.
      windows.push(state)
      return {
        window: {
          loadFile: async (page, { query = {} } = {}) => void Object.assign(state, { page, query }),
          show: () => void (state.shown = true),
          close() {
            state.closed = true
            closed.emit('closed')
          },
          on: (name, listener) => closed.on(name, listener),
        },
      }
    },
    // Without a height, or with 0, no game counts as active.
    getActiveGameInfo: () => (gameHeight ? { gameWindowInfo: { size: { height: gameHeight } } } : undefined),
    takeScreenshot: async () => {},
  }
  return {
    ...withScript(work, script),
    /** Every window that was asked for, oldest first. */
    windows,
    emit: (name: string, ...details: unknown[]) => events.emit(name, ...details),
  }
}

export function createScriptedGameEvents({
  script = {},
  features = [],
}: {
  script?: Script<GameEventPackage>
  features?: readonly string[]
} = {}) {
  const events = new EventEmitter()
  const work: GameEventPackage = {
    on: (name, listener) => events.on(name, listener),
    removeListener: (name, listener) => events.removeListener(name, listener),
    // Part of the package itself, unlike the other emitters here, so these calls are noted and can
    // be scripted.
    emit: (name, ...details) => events.emit(name, ...details),
    getSupportedGames: async () => [],
    getFeatures: async () => features,
    setRequiredFeatures: async () => {},
  }
  return withScript(work, script)
}

type Packages = Pick<PackageSet, 'gep' | 'overlay' | 'recorder'>

/** Holds the given packages from the start; `arrive` brings one later, with its "ready" event. */
export function createScriptedPackageSet(packages: Packages = {}, { logsFolderPath = '' } = {}) {
  const events = new EventEmitter()
  // A copy, so that a later arrival doesn't change the object that the test passed in.
  const loaded = { ...packages }
  const work: PackageSet = {
    // Getters, because a plain property would keep the value from the start and miss a package
    // that arrives later.
    get gep() {
      return loaded.gep
    },
    get overlay() {
      return loaded.overlay
    },
    get recorder() {
      return loaded.recorder
    },
    on: (name, listener) => events.on(name, listener),
    removeListener: (name, listener) => events.removeListener(name, listener),
    logsFolderPath,
    relaunch: async () => {},
  }
  return {
    ...withScript(work),
    emit: (name: string, ...details: unknown[]) => events.emit(name, ...details),
    arrive<Name extends keyof Packages>(name: Name, arrived: Packages[Name], version = '1.0.0') {
      // Stored before the event is sent, so a "ready" listener can already read the package from
      // the set.
      loaded[name] = arrived
      events.emit('ready', {}, name, version)
    },
  }
}
