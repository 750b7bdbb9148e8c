/*
 * Answers questions about a running process by calling kernel32 and advapi32 directly. Questions
 * about other processes go through `ask`, which opens a handle, lends it to a callback and closes
 * it afterwards, so a callback must not keep it. describeProcess needs the path first; the file
 * name and the verdict on games both follow from it. Our own elevation is read once, as the module
 * loads, and compared with that of each process described.
 */
import { win32 } from 'node:path'
import koffi from 'koffi'
import { runsBesideGames } from './companions.ts'
import { isGameProgram } from './game-folders.ts'
import { isSampleGame, type ProcessDetails } from './process-details.ts'

const LIMITED_INFORMATION = 0x1000
const THIS_PROCESS = -1
const TOKEN_QUERY = 0x8
const TOKEN_ELEVATION = 20
const PATH_CHARACTERS = 32_768
/** Windows counts in tenths of a microsecond since 1601. */
const TICKS_PER_MS = 10_000n
const UNIX_EPOCH_MS = 11_644_473_600_000n

/** The programs that Windows itself has taken for games: a key for each. */
const KNOWN_GAMES = String.raw`System\GameConfigStore\Children`
const CURRENT_USER = -0x7fffffff
const READ = 0x20019
const TEXT = 2
const KEY_CHARACTERS = 256

const kernel32 = koffi.load('kernel32.dll')
const openProcess = kernel32.func('intptr_t OpenProcess(uint32_t access, bool inherited, uint32_t process)')
const closeHandle = kernel32.func('bool CloseHandle(intptr_t handle)')
const queryPath = kernel32.func(
  'bool QueryFullProcessImageNameW(intptr_t process, uint32_t form, _Out_ uint16_t* path, _Inout_ uint32_t* length)',
)
const getTimes = kernel32.func(
  'bool GetProcessTimes(intptr_t process, _Out_ uint64_t* start, _Out_ uint64_t* end, _Out_ uint64_t* kernel, _Out_ uint64_t* user)',
)

const advapi32 = koffi.load('advapi32.dll')
const openToken = advapi32.func('bool OpenProcessToken(intptr_t process, uint32_t access, _Out_ intptr_t* token)')
const askToken = advapi32.func(
  'bool GetTokenInformation(intptr_t token, int32_t question, _Out_ uint32_t* answer, uint32_t bytes, _Out_ uint32_t* length)',
)
const openKey = advapi32.func(
  'int32_t RegOpenKeyExW(intptr_t parent, str16 name, uint32_t options, uint32_t access, _Out_ intptr_t* key)',
)
const closeKey = advapi32.func('int32_t RegCloseKey(intptr_t key)')
const nameOfKey = advapi32.func(
  'int32_t RegEnumKeyW(intptr_t parent, uint32_t index, _Out_ uint16_t* name, uint32_t characters)',
)
const getValue = advapi32.func(
  'int32_t RegGetValueW(intptr_t parent, void* key, str16 name, uint32_t type, void* found, _Out_ uint16_t* text, _Inout_ uint32_t* bytes)',
)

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
  // Goes in as the room in characters and comes back as the number written, without the closing
  // zero. A character takes two bytes, hence the doubling around it.
  const length = [PATH_CHARACTERS]
  return queryPath(process, 0, path, length) ? path.toString('utf16le', 0, (length[0] ?? 0) * 2) : ''
}

function isElevated(process: number) {
  const token = [0]
  // Windows keeps this from programs with fewer rights.
  if (!openToken(process, TOKEN_QUERY, token)) return true
  const answer = [0]
  const isKnown = askToken(token[0], TOKEN_ELEVATION, answer, 4, [0])
  closeHandle(token[0])
  return isKnown && answer[0] !== 0
}
const areWeElevated = isElevated(THIS_PROCESS)

function isKnownToWindows(path: string) {
  const parent = [0]
  if (openKey(CURRENT_USER, KNOWN_GAMES, 0, READ, parent) !== 0) return false
  // Stays undecoded: the zero-terminated name that nameOfKey writes here is handed straight on to
  // getValue.
  const key = Buffer.alloc(KEY_CHARACTERS * 2)
  const text = Buffer.alloc(PATH_CHARACTERS * 2)
  try {
    for (let index = 0; nameOfKey(parent[0], index, key, KEY_CHARACTERS) === 0; index += 1) {
      // Set anew for each key, because getValue overwrites it with the size it found; otherwise a
      // short path would leave too little room for a longer one after it.
      const bytes = [text.length]
      if (getValue(parent[0], key, 'MatchedExeFullPath', TEXT, null, text, bytes) !== 0) continue
      // For a path of 8 characters Windows reports 18 bytes, of which 16 are read.
      const known = text.toString('utf16le', 0, (bytes[0] ?? 0) - 2) // without the zero at its end
      if (known.toLowerCase() === path.toLowerCase()) return true
    }
    return false
  } finally {
    closeKey(parent[0])
  }
}

const isGame = (path: string) =>
  isSampleGame(win32.basename(path)) || isGameProgram(path) || (!runsBesideGames(path) && isKnownToWindows(path))

export async function describeProcess(pid: number): Promise<ProcessDetails | undefined> {
  const path = ask(pid, pathOf)
  if (!path) return undefined
  // A process that ends between the two questions gives undefined, which counts as no more rights.
  const hasMoreRights = !areWeElevated && ask(pid, isElevated) === true
  return { pid, path, executable: win32.basename(path), isGame: isGame(path), hasMoreRights }
}

export async function processStart(pid: number): Promise<number> {
  const start = [0n]
  const hasStart = ask(pid, (process) => getTimes(process, start, [0n], [0n], [0n]))
  // The division and subtraction stay in BigInt, as ticks outgrow exact numbers:
  // 116444736010000000 ticks make 11644473601000 ms since 1601, which is 1000 ms in Unix time.
  return hasStart ? Number(BigInt(start[0] ?? 0n) / TICKS_PER_MS - UNIX_EPOCH_MS) : Date.now()
}
