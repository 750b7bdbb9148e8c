import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inflateSync } from 'node:zlib'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { pngSquareSize } from '../../../shared/png-square-size.ts'
import { startService, type RunningService } from '../../../standins/service/service.ts'
import { signInAs } from '../../../standins/service/sign-in-as.ts'
import { createServiceApi } from '../../service/service-api.ts'
import { createChosenGames } from './chosen-games.ts'
import { createClipGames } from './clip-games.ts'
import { createGameCatalogue } from './game-catalogue.ts'
import { createGameIconStore } from './game-icon-store.ts'
import { isExcludedExecutable } from './game-programs.ts'
import { iconToPng } from './icon-picture.ts'
import { readIcon } from './read-icon.ts'
import { programWithIcons } from './test/program-with-icons.ts'

let folder: string
let service: RunningService
/**
 * Set once the sign-in is done. The helpers below read it through functions, at the time of the
 * call.
 */
let token: string | undefined
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-games-'))
  service = await startService({ port: 0, dataFolder: join(folder, 'service'), controls: true, films: false })
  token = (await signInAs(service.url, 'email|player-mirelle')).access_token
})
afterAll(async () => {
  await service.close()
  rmSync(folder, { recursive: true })
})

const serviceApi = (serviceUrl = service.url) => createServiceApi({ serviceUrl, accessToken: () => token })
/**
 * Every byte is 200, the alpha too, so the picture counts as visible and iconToPng does not refuse
 * it.
 */
const png = (width: number, height = width) =>
  iconToPng({ kind: 'bgra', width, height, pixels: Buffer.alloc(width * height * 4, 200) }) ?? Buffer.alloc(0)

// The last case guards the end of the pattern: "dolphin" must match the whole name, while "ppsspp"
// need only begin it.
test.each([
  ['C:\\Games\\Halo\\Halo_EAC.exe', true],
  ['/games/unity/UnityCrashHandler64.exe', true],
  ['D:\\Emulators\\ppssppwindows64.exe', true],
  ['/usr/lib/jvm/bin/java', true],
  ['C:\\Games\\dolphinrescue.exe', false],
])('%s is never a game: %s', (path, excluded) => expect(isExcludedExecutable(path)).toBe(excluded))

test('the largest icon of a program is found, whichever way it is stored', async () => {
  const path = join(folder, 'icons.exe')
  writeFileSync(path, programWithIcons([{ side: 16 }, { side: 256, png: png(256) }, { side: 48 }]))
  expect(await readIcon(path)).toMatchObject({ kind: 'png', width: 256, bytes: png(256) })

  // Without the stored PNG the largest icon is a bitmap, which comes back as raw pixels.
  writeFileSync(path, programWithIcons([{ side: 16 }, { side: 48 }]))
  const icon = await readIcon(path)
  expect(icon).toMatchObject({ kind: 'bgra', width: 48, height: 48 })
  const picture = icon && iconToPng(icon)
  expect(pngSquareSize(picture ?? Buffer.alloc(0))).toBe(48)
  // The program's rows stand upside down, and its colours are in another order.
  const rows = inflateSync(picture?.subarray(41, -16) ?? Buffer.alloc(0))
  // The slice skips 41 bytes, which are the signature (8), the header chunk (25) and the length
  // and name of the data chunk (8), and drops the last 16, a checksum and the empty end chunk. In
  // the row, 0 is the filter, followed by red 3, green 2, blue 47 and alpha 255.
  expect([...rows.subarray(0, 5)]).toEqual([0, 3, 2, 47, 255])

  // A file without icons gives undefined, but one that cannot be read throws. The icon store
  // relies on the difference: it gives up on the first at once and tries the second again.
  writeFileSync(path, 'MZ but nothing else of a program')
  expect(await readIcon(path)).toBeUndefined()
  await expect(readIcon(join(folder, 'missing.exe'))).rejects.toThrow('ENOENT')
})

test('a picture that nobody can see, or that is not square, is no icon', () => {
  // The colours are set but the only alpha byte is 0.
  expect(iconToPng({ kind: 'bgra', width: 1, height: 1, pixels: Buffer.from([9, 9, 9, 0]) })).toBeUndefined()
  expect(pngSquareSize(png(48, 32))).toBe(0)
})

/**
 * Lays out a Steam library with the manifest beside the "common" folder. The returned program is
 * not created; a test that reads it must write it first.
 */
function steamGame(name: string, appId: string) {
  const library = join(folder, 'SteamApps')
  mkdirSync(join(library, 'common', name), { recursive: true })
  writeFileSync(
    join(library, `appmanifest_${appId}.acf`),
    `"AppState" {\n "AppID"\t\t"${appId}"\n "installdir" "${name}" }`,
  )
  return join(library, 'common', name, 'game.exe')
}

test('the catalogue names games by program and by name, and asks once', async () => {
  // The spy lets the requests through and only counts them.
  const asked = vi.spyOn(globalThis, 'fetch')
  const catalogue = createGameCatalogue(serviceApi())
  const path = steamGame('reach', '9900101')
  for (const _ of [1, 2]) {
    expect(await catalogue.steamCatalogEntry(path)).toMatchObject({ name: 'Hollow Reach' })
    expect(await catalogue.resolveGameName('dust quorum')).toBe('Dust Quorum')
    expect(await catalogue.resolveGameName('CS:GO')).toBe('Counter-Strike: Global Offensive')
    expect(await catalogue.resolveGameName('Desktop')).toBe('Desktop')
    expect(await catalogue.lookupGameByName('nobody knows this')).toBeUndefined()
  }
  // Two rounds ask ten questions but send four requests: "Desktop" is never sent, and the second
  // round is answered from memory, even for the name that nobody knows.
  expect(asked).toHaveBeenCalledTimes(4)
  asked.mockRestore()
  // Nothing is expected to answer at this address, so the full name comes from the alias table
  // alone.
  const offline = createGameCatalogue(serviceApi('http://127.0.0.1:9'))
  expect(await offline.resolveGameName('cs2')).toBe('Counter-Strike 2')
  expect(await offline.steamCatalogEntry(path)).toBeUndefined()
})

const createStore = (userDataFolder: string, onChanged = () => {}, genericIcons: string[] = []) =>
  createGameIconStore({
    userDataFolder,
    catalogue: createGameCatalogue(serviceApi()),
    canShare: () => token !== undefined,
    onChanged,
    genericIcons,
  })

test('a game’s icon is kept, offered to the service once, and there after a restart', async () => {
  const changed = vi.fn<() => void>()
  const exePath = steamGame('unheard', '1')
  const data = mkdtempSync(join(folder, 'data-'))
  writeFileSync(exePath, programWithIcons([{ side: 48 }]))
  const store = createStore(data, changed)
  await store.noteClipGame('Unheard Of', exePath, 'window')
  await store.noteClipGame('Unheard Of', exePath, 'window')
  // The second clip finds the icon in place, and saving the service's answer does not report a
  // change either.
  expect(changed).toHaveBeenCalledTimes(1)
  const { games } = JSON.parse(readFileSync(join(data, 'game-icons', 'index.json'), 'utf8'))
  // The answer is there only because the program lies in a Steam library: from a window alone, the
  // store offers nothing unless isGameProgram agrees.
  expect(games).toMatchObject({ unheardof: { name: 'Unheard Of', exePath, shared: 'ACCEPTED' } })
  // A second store on the same folder begins with empty memory, as after a restart. "iVBOR" is how
  // the PNG signature begins in base64.
  const [icon] = await createStore(data).localIcons()
  expect(icon).toEqual({ name: 'Unheard Of', iconUrl: expect.stringMatching(/^data:image\/png;base64,iVBOR/) })
})

test('small, generic and foreign icons are refused', async () => {
  const data = mkdtempSync(join(folder, 'data-'))
  // A stored PNG passes through iconToPng unchanged, so this digest equals the one that the store
  // computes.
  const generic = createHash('sha256').update(png(64)).digest('hex')
  const store = createStore(data, undefined, [generic])
  // Each program fails for its own reason: 16 is below the least side of 32, the digest is listed
  // as generic, and a launcher is excluded although its icon would fit.
  const programs = { small: [{ side: 16 }], generic: [{ side: 64, png: png(64) }], 'my-launcher': [{ side: 48 }] }
  for (const [name, icons] of Object.entries(programs)) {
    const exePath = join(data, `${name}.exe`)
    writeFileSync(exePath, programWithIcons(icons))
    await store.noteClipGame(name, exePath, 'player')
  }
  expect(await store.localIcons()).toEqual([])
})

let programGames: Record<string, string>
beforeEach(() => void (programGames = {}))
const chosenGames = createChosenGames({
  read: () => ({ programGames }),
  // Assigns the changed record to the variable above, so the next read sees it.
  update: async (change) => void ({ programGames } = change({ programGames })),
})

/**
 * By default nothing knows of any game; a test passes only the sources it needs.
 */
function gamesOf(options: Partial<Parameters<typeof createClipGames>[0]>) {
  return createClipGames({
    overlayGame: () => ({}),
    foreground: async () => undefined,
    heldGame: () => undefined,
    catalogue: { resolveGameName: async (name) => name, steamCatalogEntry: async () => undefined },
    icons: { noteClipGame: async () => {} },
    chosenFor: chosenGames.chosenFor,
    ...options,
  })
}

const window = { title: 'Halo™ (DX12)', processName: 'halo.exe', processPath: 'C:/Games/Halo.exe' }
/**
 * With neither title nor path, both the name and the program must come from the process name.
 */
const held = { title: '', processName: 'held_game.exe' }

// A foreground look-up that fails falls back to the held game; a window that is no game, with none
// held, gives no game at all.
test.each([
  [{ overlayGame: () => ({ name: 'Portal', path: 'p.exe' }) }, { name: 'Portal', program: 'p.exe' }],
  [{ foreground: async () => ({ ...window, isGame: true }) }, { name: 'Halo', program: 'C:/Games/Halo.exe' }],
  [
    { foreground: () => Promise.reject(new Error()), heldGame: () => held },
    { name: 'Held Game', program: held.processName },
  ],
  [{ foreground: async () => ({ ...window, isGame: false }) }, undefined],
])('a clip’s game comes from whoever knows it best (%#)', async (options, game) => {
  expect(await gamesOf(options).resolveClipGame()).toEqual(game)
})

test('the game that a player picks for a program stays with it, but not with a launcher', async () => {
  const games = gamesOf({ foreground: async () => ({ ...window, isGame: true }) })
  // The case and the slashes differ from the window's path on purpose: both become
  // "c:\games\halo.exe" as a key.
  expect(await chosenGames.remember('c:\\games\\HALO.exe', 'Halo Infinite')).toBe(true)
  expect(await chosenGames.remember('c:\\games\\launcher.exe', 'Halo Infinite')).toBe(false)
  expect(await games.resolveClipGame()).toMatchObject({ name: 'Halo Infinite', picked: true })
})
