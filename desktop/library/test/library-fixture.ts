/*
 * Sets up a player's home on the disk for tests, with real videos made by ffmpeg and a library
 * that works in it. createPlayer fixes the folders and the settings file once, and its open builds
 * a library on them, so a test can open a second one and find what the first left behind. The
 * records it returns reach the same files without going through the library. Callers make the
 * clips themselves and call remove when they are done.
 */
import { execFile } from 'node:child_process'
import { linkSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { createJsonFile } from '../../files/json-file.ts'
import { mediaFolders } from '../../files/media-folders.ts'
import { findMediaTool } from '../../media/tool/media-tool.ts'
import { createServiceApi } from '../../service/service-api.ts'
import { createClipLibrary, type ClipLibraryOptions } from '../clip-library.ts'
import { createClipRecords } from '../clip-records.ts'
import type { LibraryChoices } from '../library-core.ts'

const run = promisify(execFile)
export const ffmpeg = findMediaTool() ?? 'ffmpeg'

/**
 * Thirteen digits, as the time in a clip's name needs at least ten. It stands for
 * 2023-11-14T22:13:20Z.
 */
const FIRST_CLIP_MS = 1_700_000_000_000

/**
 * The library and the separate records both get this key, so that they work for the same account.
 */
const accountKey = () => 'player-one'

export interface SampleClip {
  seconds?: number
  /** 2: the mix, then the microphone alone. */
  audioStreams?: 0 | 1 | 2
  size?: string
}

/** Makes a small real video with a tone. */
export async function makeClip(path: string, { seconds = 2, audioStreams = 1, size = '160x90' }: SampleClip = {}) {
  mkdirSync(dirname(path), { recursive: true })
  // Gives the streams different pitches, so that they can be told apart: 440 Hz for the first, 880
  // Hz for the second.
  const tones = Array.from({ length: audioStreams }, (_, index) => 440 * (index + 1))
  const inputs = tones.flatMap((hertz) => ['-f', 'lavfi', '-i', `sine=${hertz}:duration=${seconds}`])
  // Input 0 is the picture, so the tones start at input 1. With two streams the file holds the
  // picture as stream 0, the mix as 1 and the microphone as 2.
  const maps = tones.flatMap((_, index) => ['-map', `${index + 1}:a`])
  const picture = ['-f', 'lavfi', '-i', `testsrc=size=${size}:rate=30:duration=${seconds}`]
  const codecs = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac']
  await run(ffmpeg, ['-v', 'error', '-y', ...picture, ...inputs, '-map', '0:v', ...maps, ...codecs, path])
  return path
}

/** Fills a folder with clips, a minute apart, which all show the same short video. */
export async function makeManyClips(folder: string, count: number): Promise<void> {
  const paths = Array.from({ length: count }, (_, index) =>
    join(folder, `kestova-clip-${FIRST_CLIP_MS + index * 60_000}.mp4`),
  )
  // Only the first clip is encoded. The others are hard links to it, which keeps large folders
  // quick to make, but they share content, size and modification time, and a write into one of
  // them in place would show in all.
  const [first = '', ...others] = paths
  await makeClip(first, { seconds: 1 })
  for (const path of others) linkSync(first, path)
}

/** A player's folders, which outlive the library that works in them. */
export function createPlayer(home = mkdtempSync(join(tmpdir(), 'kestova-library-'))) {
  const at = (...names: string[]) => join(home, ...names)
  const userData = at('userData')
  const folders = mediaFolders({ videos: at('Videos'), pictures: at('Pictures'), userData })
  const settings = createJsonFile<LibraryChoices>({
    path: at('settings.json'),
    parse: (stored) => stored as LibraryChoices,
    empty: () => ({}),
    warn: console.warn,
  })
  mkdirSync(userData, { recursive: true })
  mkdirSync(at('temp'), { recursive: true })

  // The options come last, so a test can replace any of these defaults. The service address ends
  // in .invalid, a name reserved to never resolve, so no test reaches a real service through it.
  const open = (options: Partial<ClipLibraryOptions> = {}) =>
    createClipLibrary({
      folders,
      userData,
      tempFolder: at('temp'),
      settings: {
        read: () => settings.current,
        // The change is worked out from the settings as they are at its turn and laid over them,
        // so keys it doesn't mention are kept.
        async update(change) {
          await settings.update((now) => ({ ...now, ...change(now) }))
        },
      },
      ffmpegPath: () => ffmpeg,
      accountKey,
      service: createServiceApi({ serviceUrl: 'http://service.invalid', accessToken: () => undefined }),
      onUploadProgress() {},
      games: {
        remember: () => true,
        // These fixed answers let a test see which rule named a game: halo.exe becomes "Halo", a
        // window that is no game "Desktop", and a canonical name comes back in capitals.
        chosenFor: (program) => (program === 'halo.exe' ? 'Halo' : undefined),
        nameOfWindow: ({ isGame, title }) => (isGame ? title : 'Desktop'),
        canonicalName: async (name) => name.toUpperCase(),
      },
      chooseFolders: async () => [],
      medalPlaces: { programData: [at('AppData')], usualRoots: [] },
      locale: 'en-US',
      ...options,
    })

  return {
    home,
    at,
    folders,
    open,
    // Writes the file directly and replaces it whole, without merging as update does.
    setSettings: (choices: LibraryChoices) => writeFileSync(at('settings.json'), JSON.stringify(choices)),
    clip: (name: string) => join(folders.clips, name),
    /** The same files as those of the library, beside it. */
    records: createClipRecords({ userData, folders, accountKey }),
    remove: () => rmSync(home, { recursive: true, force: true }),
  }
}

export type Player = ReturnType<typeof createPlayer>

/** Every file below a folder, as paths relative to it. */
export const filesBelow = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => statSync(join(folder, name)).isFile())
    .toSorted()

export const nameOf = ({ filePath }: { filePath: string }) => basename(filePath)
