/*
 * Gathers clips from Medal's folders and from further folders of the player into one list. A scan
 * finds the roots, reads the clip lists stored by Medal, works out which clips an edit replaces,
 * then walks the folders for videos that no list mentions. Listed entries are claimed first, so a
 * file known both ways appears once, with its stored details. Only after the walks are the records
 * built, because these collect the pictures that both kinds of record look up.
 */
import { existsSync, statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { defined } from '../../../../shared/defined.ts'
import { isRecord } from '../../../../shared/is-record.ts'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { pathInside } from '../../../files/folders.ts'
import { mediaUrl } from '../../../files/media-url.ts'
import { pathId, type ClipSource } from '../clip-source.ts'
import { findVideos, namesIn, pictureIn, readFiles, type FileFacts } from '../video-files.ts'
import { createMedalCatalogueReader, type MedalCatalogue } from './medal-catalogue.ts'
import {
  baseKey,
  folderName,
  gameBelow,
  gameFromFileName,
  gameFromPath,
  isEdit,
  isGameName,
  isMedalFile,
  samePathKey,
  stemOf,
  WORK_FOLDERS,
} from './medal-names.ts'
import { firstOf, readJson, readMedalStore, type MedalEntry } from './medal-store.ts'
import { createMedalTitlesReader, titleKey, type MedalTitles } from './medal-titles.ts'

export interface MedalPlaces {
  /** The user's roaming and local folders for programs' data; the roaming one first. */
  programData: readonly string[]
  /** Where Medal keeps clips unless told otherwise. */
  usualRoots: readonly string[]
}

/**
 * Unset variables are dropped, so the first entry is the roaming folder only where that one is
 * set. With no entry at all and no usual roots, only the folders added by the player can bring
 * clips.
 */
function medalPlaces(): MedalPlaces {
  const { env } = process
  const home = env['USERPROFILE'] ?? homedir()
  return {
    programData: [env['APPDATA'], env['LOCALAPPDATA']].filter((folder) => folder !== undefined),
    usualRoots:
      process.platform === 'win32'
        ? ['C:\\Medal', join(home, 'Documents', 'Medal'), join(home, 'Videos', 'Medal')]
        : [],
  }
}

const CONFIG_FILES = ['settings.json', 'config.json', 'store.json']
const FOLDER_FIELDS = [
  'clipFolder',
  'ClipFolder',
  'recordingFolder',
  'RecordingFolder',
  'captureFolder',
  'storageLocation',
  'StorageLocation',
]

const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
const existing = (folders: readonly string[]) => [...new Set(folders)].filter(isFolder)
/**
 * Both sides go through the same key, since a path from a clip list may differ from the root in
 * its slashes and, on Windows, in its case.
 */
const isBelow = (path: string, folder: string) => pathInside(samePathKey(folder), samePathKey(path)) !== undefined

/** A folder inside another one, whatever the case of its name. */
async function child(folder: string, name: string): Promise<string | undefined> {
  // The name to look for must be passed in lower case; a folder that cannot be read counts as
  // having no such child.
  const names = await readdir(folder).catch(() => [])
  const found = names.find((each) => each.toLowerCase() === name)
  return found && isFolder(join(folder, found)) ? join(folder, found) : undefined
}

/** One folder with clips, and where things lie in it. */
interface Root {
  path: string
  /**
   * The root itself where it has no "clips" folder, as with a plain folder added by the player.
   */
  clips: string
  edits?: string | undefined
  pictures?: string | undefined
  /**
   * True for roots from Medal's usual places or settings, false for those that only the player has
   * added.
   */
  isMedal: boolean
}

interface LooseFile {
  path: string
  root: Root
  /**
   * A title that a clip list holds for the same clip under another file, such as its original.
   */
  storeTitle?: string | undefined
}

interface Knowledge {
  catalogue: MedalCatalogue
  titles: MedalTitles
  pictureOf: (path: string) => string | undefined
}

/** Clips of Medal, and of any further folder that the player has added. */
export function medalClipsSource(
  extraFolders: () => readonly string[],
  facts: FileFacts,
  tempFolder: string,
  places: MedalPlaces = medalPlaces(),
): ClipSource {
  const readCatalogue = createMedalCatalogueReader()
  const readTitles = createMedalTitlesReader(tempFolder)
  const dataFolders = () =>
    existing(places.programData.flatMap((folder) => [join(folder, 'Medal'), join(folder, 'Medal', 'store')]))

  // A configuration file gives at most one root, and its recorder section goes before its top
  // level. The folders named here need not exist; findRoots drops those that don't.
  async function configuredRoots() {
    const roots: string[] = []
    for (const folder of dataFolders())
      for (const name of CONFIG_FILES) {
        const config = await readJson(join(folder, name))
        if (!isRecord(config)) continue
        const recorder = [config['recorder'], config['Recorder']].find(isRecord) ?? {}
        const root = firstOf.text(recorder, FOLDER_FIELDS) ?? firstOf.text(config, FOLDER_FIELDS)
        if (root) roots.push(root)
      }
    return roots
  }

  async function findRoots(): Promise<Root[]> {
    const medal = existing([...places.usualRoots, ...(await configuredRoots())])
    // Medal's roots come first and duplicates fall away, so a folder that the player has added as
    // well stays a Medal root.
    return Promise.all(
      existing([...medal, ...extraFolders()]).map(async (path) => ({
        path,
        clips: (await child(path, 'clips')) ?? path,
        edits: await child(path, 'edits'),
        pictures: (await child(path, 'thumbnails')) ?? (await child(path, '.thumbnails')),
        isMedal: medal.includes(path),
      })),
    )
  }

  async function readStores(roots: readonly Root[]): Promise<MedalEntry[]> {
    // A root contributes one list at most, and the one directly in it goes before the one in its
    // clips folder.
    const inRoots = roots.map(({ path, clips }) =>
      [join(path, 'clips.json'), join(clips, 'clips.json')].find(existsSync),
    )
    // Order matters: when two lists hold the same path, scan keeps the earlier entry, so the data
    // folders win over the roots.
    const files = [...dataFolders().map((folder) => join(folder, 'clips.json')), ...inRoots]
    const unique = [...new Set(files.filter((path) => path !== undefined))]
    return (await Promise.all(unique.map(readMedalStore))).flat()
  }

  async function readEntry(entry: MedalEntry, known: Knowledge): Promise<LibraryClip | undefined> {
    const { catalogue, titles, pictureOf } = known
    const stats = facts.stats(entry.path)
    if (!stats) return undefined
    const picture = entry.picture ?? pictureOf(entry.path)
    const category = catalogue.byId(entry.categoryId)
    // A category whose name is merely a folder word, such as "Medal" or "Clips", says nothing
    // about the game; the name taken from the paths is looked up instead.
    const listed = category && isGameName(category.name) ? category : catalogue.byName(entry.game)
    return defined({
      id: pathId('clip-medal-', entry.path),
      kind: 'clip' as const,
      filePath: entry.path,
      mediaUrl: mediaUrl(entry.path),
      thumbnailUrl: picture && mediaUrl(picture),
      game: listed?.name ?? entry.game ?? 'Unknown',
      coverUrl: listed?.coverUrl,
      title: entry.title ?? titles.get(titleKey(entry.path)) ?? stemOf(entry.path),
      capturedAt: entry.capturedAt ?? stats.mtime.toISOString(),
      durationSec: entry.durationSec ?? (await facts.duration(entry.path, stats)),
      width: entry.width,
      height: entry.height,
      fileSize: stats.size,
      sourceId: 'medal',
      sourceName: 'Medal',
      tags: entry.tags,
      externalUrl: entry.externalUrl,
      muted: false,
    })
  }

  async function readLoose({ path, root, storeTitle }: LooseFile, known: Knowledge) {
    const stats = facts.stats(path)
    if (!stats) return undefined
    // The folder after "Clips" goes first, then a folder below the root, and the file name last:
    // "MedalTVValorant20240501211309" gives "Valorant".
    const named = gameFromPath(path) ?? gameBelow(root.clips, path) ?? gameFromFileName(path)
    const listed = known.catalogue.byName(named)
    const game = listed?.name ?? named ?? 'Unknown'
    const medalTitle = known.titles.get(titleKey(path))
    // One sign is enough: the root, the file name, or a title in Medal's database. So a Medal
    // recording in a folder added by the player still counts as Medal's.
    const ofMedal = root.isMedal || isMedalFile(path) || medalTitle !== undefined
    const picture = known.pictureOf(path)
    // The id has the same prefix as in readEntry and depends on the path alone, so a clip keeps it
    // when a list starts or stops mentioning it, as long as the path is spelt alike. A file named
    // by Medal takes the game as its title, since its stem is mostly digits.
    const clip: LibraryClip = defined({
      id: pathId('clip-medal-', path),
      kind: 'clip' as const,
      filePath: path,
      mediaUrl: mediaUrl(path),
      thumbnailUrl: picture && mediaUrl(picture),
      game,
      coverUrl: listed?.coverUrl,
      title: medalTitle ?? storeTitle ?? (isMedalFile(path) ? game : stemOf(path)),
      capturedAt: stats.mtime.toISOString(),
      durationSec: await facts.duration(path, stats),
      fileSize: stats.size,
      sourceId: ofMedal ? 'medal' : 'folder',
      sourceName: ofMedal ? 'Medal' : folderName(root.path),
      muted: false,
    })
    return clip
  }

  async function scan() {
    const roots = await findRoots()
    const entries = await readStores(roots)
    // Clips and edits are matched by base key, which leaves out the folder: "Clip-edit.mp4" and
    // "Clip.mp4" both give "clip", wherever they lie.
    const storeEdits = new Set(entries.filter(({ path }) => isEdit(path)).map(({ path }) => baseKey(path)))
    const storeTitles = new Map<string, string>()
    /** Clips that an edit has taken the place of. */
    const superseded = new Set<string>()
    for (const { path, originalPath, title } of entries) {
      if (title && !storeTitles.has(baseKey(path))) storeTitles.set(baseKey(path), title)
      if (!originalPath) continue
      superseded.add(baseKey(originalPath))
      // The original may be the only file left to show, so it can borrow the title of its edit; a
      // title already noted for that key stays.
      if (title && !storeTitles.has(baseKey(originalPath))) storeTitles.set(baseKey(originalPath), title)
    }
    // An edit shares its base key with the clip it replaces, so without the first test it would
    // hide itself as well.
    const isSuperseded = (path: string) => !isEdit(path) && superseded.has(baseKey(path))

    const pictures = new Map<string, string>()
    const looseEdits: LooseFile[] = []
    for (const root of roots) {
      // This walk must be over before the listed entries are filtered, because the edits found
      // here add to the superseded clips.
      for (const file of root.edits ? await findVideos(root.edits, { depth: 2, skip: WORK_FOLDERS }) : []) {
        if (file.picture) pictures.set(samePathKey(file.path), file.picture)
        // The picture is noted before this test, since an edit skipped here for being listed still
        // needs it in readEntry.
        if (!isEdit(file.path) || !isMedalFile(file.path) || storeEdits.has(baseKey(file.path))) continue
        superseded.add(baseKey(file.path))
        looseEdits.push({ path: file.path, root, storeTitle: storeTitles.get(baseKey(file.path)) })
      }
    }

    const taken = new Set<string>()
    // Has a side effect: asking about a path claims it. It therefore runs last in the filters
    // below, or a clip rejected for another reason would block its path.
    const takeOnce = ({ path }: { path: string }) => {
      const isNew = !taken.has(samePathKey(path))
      taken.add(samePathKey(path))
      return isNew
    }
    const listed = entries
      .filter(({ path }) => roots.some((root) => isBelow(path, root.path)) && !isSuperseded(path))
      .filter(takeOnce)

    const loose: LooseFile[] = []
    for (const root of roots) {
      // Edits of a root go ahead of its other clips.
      loose.push(...looseEdits.filter((file) => file.root === root).filter(takeOnce))
      for (const file of await findVideos(root.clips, { skip: WORK_FOLDERS })) {
        if (file.picture) pictures.set(samePathKey(file.path), file.picture)
        // Edits met here are passed over: they show up through a clip list or through the edits
        // folder. Their pictures are already noted above, which is how a listed "Clip-edit.mp4"
        // gets the "Clip-edit.jpg" beside it.
        if (isEdit(file.path) || isSuperseded(file.path) || !takeOnce(file)) continue
        loose.push({ path: file.path, root })
      }
    }

    const known: Knowledge = {
      catalogue: await readCatalogue(dataFolders()),
      titles: await readTitles(places.programData[0] && join(places.programData[0], 'Medal')),
      pictureOf: await findPictures(roots, pictures),
    }
    return [
      ...(await readFiles(listed, (entry) => readEntry(entry, known))),
      ...(await readFiles(loose, (file) => readLoose(file, known))),
    ]
  }

  return {
    id: 'medal',
    displayName: 'Medal',
    firstParty: false,
    folders: async () => (await findRoots()).map(({ path }) => path),
    // Watches where the videos lie, which is the root itself only if it has no "clips" folder.
    watchPaths: async () => (await findRoots()).map(({ clips }) => clips),
    scan,
  }
}

/** Pictures lie beside the clips, or in a folder of their own. */
async function findPictures(
  roots: readonly Root[],
  beside: ReadonlyMap<string, string>,
): Promise<Knowledge['pictureOf']> {
  // The picture folders are listed once per scan, so looking up a clip's picture needs no further
  // directory listing.
  const names = new Map<string, Set<string>>()
  for (const { pictures } of roots) if (pictures) names.set(pictures, await namesIn(pictures))
  return (path) => {
    const folder = roots.find((root) => isBelow(path, root.path))?.pictures
    // A picture found beside the video wins over one of the same stem in the picture folder.
    return beside.get(samePathKey(path)) ?? (folder && pictureIn(folder, names.get(folder) ?? new Set(), stemOf(path)))
  }
}
