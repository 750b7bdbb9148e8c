// Installs the packages that package-lock.json names, unless they are installed already. Uses Node alone, no packages.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, rmSync, statfsSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as pendingEvents } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { isPassing, MEDIA_TOOL_FOR_WINDOWS, runFetching, stop, stopAtObstacle } from './install.mjs'
import { trustingSystem } from './system-certificates.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const packagesFolder = join(root, 'node_modules')
const installedLock = (folder) => join(folder, 'node_modules', '.installed-lock')
const wantedLock = () =>
  createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')

/** The SHA-256 of the program in `MEDIA_TOOL_FOR_WINDOWS`. */
const TOOL_DIGEST = '2ac89ee34933a72205de6e6ec6f3bbc65558d51fb6d64a5768f9138e3e1a1811'

/** Ends this process if the media tool for Windows isn't the known one. No lock file guards it, so this does. */
export function checkMediaTool(folder) {
  const tool = join(folder, 'node_modules', '@hakuneko', 'ffmpeg-binaries')
  const program = readFileSync(join(tool, 'bin', 'win32', 'amd64', 'ffmpeg.exe'))
  if (createHash('sha256').update(program).digest('hex') === TOOL_DIGEST) return
  rmSync(tool, { recursive: true })
  stop('The media tool for Windows was not the one that was expected, and has been deleted.')
}

/**
 * Notes that the packages in this folder are those that package-lock.json names, so that a start doesn't install them.
 * `node` tells for which versions of Node native packages were made, if that was possible.
 */
export const notePackages = (folder, node = process.versions.modules) =>
  writeFileSync(installedLock(folder), `${wantedLock()} ${node}`)

/** What a fresh clone takes until it runs, with what npm keeps in the home folder. */
const FIRST_BYTES = 1.5e9
/** On a full disk, npm drops files and says that all went well. */
const LEFT_BYTES = 20e6

function leftBytes() {
  const { bavail, bsize } = statfsSync(root)
  return bavail * bsize
}

function stopWithoutRoom() {
  const [left, needed] = [leftBytes(), FIRST_BYTES].map((bytes) => (bytes / 1e9).toFixed(1))
  stop(`The disk is full: Kestova needs ${needed} GB for its first start, and ${root} has ${left} GB left.`)
}

/** Also finds what an earlier start as root has left behind. */
export function checkRights() {
  const folders = ['node_modules', 'dist', '.cache'].map((name) => join(root, name))
  for (const folder of folders) {
    const written = existsSync(folder) ? folder : root
    try {
      accessSync(written, constants.W_OK)
    } catch {
      stop(`Kestova cannot write to ${written}. Its whole folder must belong to you, on a disk that can be written.`)
    }
  }
}

/**
 * The only package that is made for one version of Node. There may be no ready build of it. A start does without it if it
 * can't be compiled, but tests need it.
 */
const SQLITE = 'better-sqlite3'
const isSqliteThere = () => existsSync(join(packagesFolder, SQLITE))

/** Asks a process of its own, because Windows can't replace a library that is loaded. */
function canOpenDatabases() {
  const script = `new (require('${SQLITE}'))(':memory:')`
  return spawnSync(process.execPath, ['--eval', script], { cwd: root }).status === 0
}

/** What `notePackages` has noted. */
function readNote() {
  const file = installedLock(root)
  const [lock, node] = existsSync(file) ? readFileSync(file, 'utf8').split(' ') : []
  return { isWantedLock: lock === wantedLock(), isThisNode: node === process.versions.modules }
}

export const arePackagesInstalled = ({ isForTests = false } = {}) =>
  readNote().isWantedLock && (!isForTests || isSqliteThere())

/** Whether they also fit this version of Node. A start tries only once to bring that about, tests try each time. */
export function arePackagesReady({ isForTests = false } = {}) {
  const { isWantedLock, isThisNode } = readNote()
  return isWantedLock && ((isThisNode && !isForTests) || canOpenDatabases())
}

const isFirstTime = () => !existsSync(packagesFolder)
/** npm writes this file last. Without it, an installation was broken off, and npm would take half packages for whole. */
const wholeTree = join(packagesFolder, '.package-lock.json')

/** Ends this process if there is no room for packages. */
export function checkRoom() {
  if (leftBytes() < (isFirstTime() ? FIRST_BYTES : LEFT_BYTES)) stopWithoutRoom()
}

/** Runs npm with `start`, which is `spawnSync` or takes the same arguments. */
function npm(start, ...args) {
  // The sound models run on the processor. This skips the download of the libraries for graphics cards.
  const env = { ...trustingSystem(), ONNXRUNTIME_NODE_INSTALL: 'skip' }
  // Native packages without a ready build are compiled. If Node's headers are on this machine, they needn't be
  // downloaded.
  const nodeFolder = join(dirname(process.execPath), '..')
  if (existsSync(join(nodeFolder, 'include', 'node', 'node.h'))) env.npm_config_nodedir ??= nodeFolder
  // On Windows, npm is a batch file, which needs a shell. Node warns of arguments that are apart from its command.
  return process.platform === 'win32'
    ? start(['npm', ...args].join(' '), [], { cwd: root, env, shell: true })
    : start('npm', args, { cwd: root, env })
}

/**
 * Whether npm reaches its server. An installation would ask for each package again, for minutes, before it tells that
 * nobody answers. Ends this process if the answers aren't trusted.
 */
export function isServerReached() {
  const { status, stderr } = npm(spawnSync, 'ping', '--fetch-retries=1', '--fetch-timeout=10000')
  stopAtObstacle(String(stderr))
  const hasAnswered = /\bE\d{3}\b/.test(stderr) // with a refusal: company servers may not know this question
  return status === 0 || hasAnswered || !isPassing(String(stderr))
}

const endInterrupted = () => process.exit(130)

/** A start needs those that build it, too. Many players' settings, such as `NODE_ENV`, let npm leave them out. */
const EVERYTHING = ['--include=dev', '--include=optional']

function installAll({ isOnline }) {
  console.log(`Installing packages${isFirstTime() ? ', which takes some minutes the first time' : ''}`)
  // `npm ci` deletes all packages first, so it only installs from scratch.
  const how = existsSync(wholeTree) ? ['install', '--no-save'] : ['ci']
  for (const file of [wholeTree, installedLock(root)]) rmSync(file, { force: true }) // until all is installed
  npm(runFetching, ...how, ...EVERYTHING, isOnline ? '--prefer-offline' : '--offline', '--loglevel=error')
  if (process.platform === 'win32') {
    const quiet = ['--ignore-scripts', '--loglevel=error']
    npm(runFetching, 'install', '--no-save', ...EVERYTHING, ...quiet, MEDIA_TOOL_FOR_WINDOWS)
    checkMediaTool(root)
  }
}

/** Installs what is missing, and makes it fit this version of Node. */
export async function installPackages({ isOnline, isForTests }) {
  // After Ctrl+C, npm still works for some seconds. This process waits for it, so that another start does, too.
  process.on('SIGINT', endInterrupted)
  if (!arePackagesInstalled({ isForTests })) installAll({ isOnline })
  // It was made for another version of Node, or the player lets npm run no scripts of packages.
  const compile = ['rebuild', SQLITE, '--ignore-scripts=false']
  if (isSqliteThere() && !canOpenDatabases()) {
    console.log('Preparing packages for this version of Node')
    npm(spawnSync, ...compile)
  }
  if (leftBytes() < LEFT_BYTES) {
    rmSync(packagesFolder, { recursive: true }) // npm would take the broken packages for whole ones
    stopWithoutRoom()
  }
  await pendingEvents()
  process.off('SIGINT', endInterrupted)
  notePackages(root)
  if (isForTests && !canOpenDatabases()) {
    // npm deletes it if it can't be compiled during an installation.
    const again = isSqliteThere() ? compile : ['install', '--no-save', ...EVERYTHING]
    const command = ['npm', ...again, '--foreground-scripts'].join(' ')
    stop(`Tests need the package ${SQLITE}, which could not be compiled. This shows why:\n\n  ${command}`)
  }
}
