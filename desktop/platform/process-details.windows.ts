import { win32 } from 'node:path'
import koffi from 'koffi'
import { runProgram } from '../runtime/system/run-program.ts'
import { runsBesideGames } from './companions.ts'
import { isSampleGame, type ProcessDetails } from './process-details.ts'

const LIMITED_INFORMATION = 0x1000
const PATH_CHARACTERS = 32_768
/** Windows counts in tenths of a microsecond since 1601. */
const TICKS_PER_MS = 10_000n
const UNIX_EPOCH_MS = 11_644_473_600_000n

/** Where game launchers put the games. */
const gameFolders =
  /\\(steamapps\\common|Epic Games|GOG Games|GOG Galaxy\\Games|XboxGames|Riot Games|EA Games|Ubisoft Game Launcher\\games)\\/i
/** The programs that Windows itself has taken for games. */
const KNOWN_GAMES = String.raw`HKCU\System\GameConfigStore\Children`

const kernel32 = koffi.load('kernel32.dll')
const openProcess = kernel32.func('intptr_t OpenProcess(uint32_t access, bool inherited, uint32_t process)')
const closeHandle = kernel32.func('bool CloseHandle(intptr_t handle)')
const queryPath = kernel32.func(
  'bool QueryFullProcessImageNameW(intptr_t process, uint32_t form, _Out_ uint16_t* path, _Inout_ uint32_t* length)',
)
const getTimes = kernel32.func(
  'bool GetProcessTimes(intptr_t process, _Out_ uint64_t* start, _Out_ uint64_t* end, _Out_ uint64_t* kernel, _Out_ uint64_t* user)',
)

const gamesByPath = new Map<string, Promise<boolean>>()

function ask<T>(pid: number, question: (process: number) => T): T | undefined {
  const process = openProcess(LIMITED_INFORMATION, false, pid) as number
  if (!process) return undefined
  try {
    return question(process)
  } finally {
    closeHandle(process)
  }
}

function pathOf(process: number) {
  const path = Buffer.alloc(PATH_CHARACTERS * 2)
  const length = [PATH_CHARACTERS]
  return queryPath(process, 0, path, length) ? path.toString('utf16le', 0, (length[0] ?? 0) * 2) : ''
}

async function isGame(path: string) {
  const executable = win32.basename(path)
  if (isSampleGame(executable)) return true
  if (runsBesideGames(executable)) return false
  if (gameFolders.test(path)) return true
  return (await runProgram('reg', ['query', KNOWN_GAMES, '/s', '/d', '/e', '/f', path])).ok
}

export async function describeProcess(pid: number): Promise<ProcessDetails | undefined> {
  const path = ask(pid, pathOf)
  if (!path) return undefined
  let game = gamesByPath.get(path)
  if (!game) gamesByPath.set(path, (game = isGame(path)))
  return { pid, path, executable: win32.basename(path), isGame: await game }
}

export async function processStart(pid: number): Promise<number> {
  const start = [0n]
  const hasStart = ask(pid, (process) => getTimes(process, start, [0n], [0n], [0n]))
  return hasStart ? Number(BigInt(start[0] ?? 0n) / TICKS_PER_MS - UNIX_EPOCH_MS) : Date.now()
}
