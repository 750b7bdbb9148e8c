import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import type { GameEventEvents, GameEventPackage } from './game-platform.ts'
import { isSampleGame } from './process-details.ts'
import type { GameLaunches, RunningGame } from './game-launches.ts'
import { createGepReplay, parseGepRecording, type GepReplay } from './recorded-match.ts'
import { MATCH_STARTS_AFTER_MS, SAMPLE_GAME_ID, sampleMatchFile } from './sample-game/sample-match.ts'

const REPLAYED: readonly (keyof GameEventEvents)[] = ['game-detected', 'new-info-update', 'new-game-event', 'game-exit']

/**
 * Game events for machines without the platform's provider. Only the sample game has any here: its recorded match plays
 * along with it. Of other games nothing is known, so nothing is told.
 */
export function createLocalGameEvents({ games }: { games: GameLaunches }): GameEventPackage & { stop(): void } {
  const events = new EventEmitter()
  const match = parseGepRecording(readFileSync(sampleMatchFile, 'utf8'))
  const matchGame = match.find((line) => line.kind === 'game-detected')
  let playing: { pid: number; replay: GepReplay; detected: boolean; timer: NodeJS.Timeout } | undefined

  function stop() {
    clearTimeout(playing?.timer)
    playing?.replay.stop()
    playing = undefined
  }

  games.on('launched', ({ executable, pid, startedAtMs }: RunningGame) => {
    if (!isSampleGame(executable)) return
    stop()
    const replay = createGepReplay(match)
    const matchStartsAtMs = startedAtMs + MATCH_STARTS_AFTER_MS
    // On a busy machine the game may be noticed late. The match is then joined where the game is by now.
    const join = () => replay.start(Math.max(0, Date.now() - matchStartsAtMs))
    const current = { pid, replay, detected: false, timer: setTimeout(join, Math.max(0, matchStartsAtMs - Date.now())) }
    playing = current
    for (const name of REPLAYED)
      replay.on(name, (...details: unknown[]) => {
        if (name === 'game-detected') current.detected = true
        // Through the package's own `emit`, because the diagnostic log may have wrapped it.
        gameEvents.emit(name, ...details)
      })
  })
  games.on('exited', ({ pid }) => {
    if (playing?.pid !== pid) return
    const { detected } = playing
    stop()
    if (detected) gameEvents.emit('game-exit', {}, SAMPLE_GAME_ID)
  })

  const gameEvents: GameEventPackage & { stop(): void } = {
    on: (name, listener) => events.on(name, listener),
    removeListener: (name, listener) => events.removeListener(name, listener),
    emit: (name, ...details) => events.emit(name, ...details),
    getSupportedGames: async () => [{ id: SAMPLE_GAME_ID, name: matchGame?.name ?? '' }],
    getFeatures: async () => [],
    setRequiredFeatures: async () => {},
    stop,
  }
  return gameEvents
}
