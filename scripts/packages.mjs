// Installs the packages that package-lock.json names, unless they are installed already. Uses Node alone, no packages.
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { MEDIA_TOOL_FOR_WINDOWS, runFetching } from './install.mjs'
import { trustingSystem } from './system-certificates.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const installedLock = (folder) => join(folder, 'node_modules', '.installed-lock')
const wantedLock = () =>
  createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')

/**
 * Notes that the packages in this folder are those that package-lock.json names, so that a start doesn't install them.
 */
export const notePackages = (folder) => writeFileSync(installedLock(folder), wantedLock())

export function arePackagesInstalled() {
  const file = installedLock(root)
  return existsSync(file) && readFileSync(file, 'utf8') === wantedLock()
}

export function installPackages() {
  console.log('Installing packages')
  // `npm ci` would delete all packages first, which a running Kestova may still need. So it only installs from scratch.
  const how = existsSync(join(root, 'node_modules')) ? ['install', '--no-save'] : ['ci']
  // The sound models run on the processor. This skips the download of the libraries for graphics cards.
  const env = { ...trustingSystem(), ONNXRUNTIME_NODE_INSTALL: 'skip' }
  // Native packages without a ready build are compiled. If Node's headers are on this machine, they needn't be
  // downloaded.
  const nodeFolder = join(dirname(process.execPath), '..')
  if (existsSync(join(nodeFolder, 'include', 'node', 'node.h'))) env.npm_config_nodedir ??= nodeFolder
  const isWindows = process.platform === 'win32'
  // On Windows, npm is a batch file, which needs a shell. Node warns of arguments that are apart from its command.
  const npm = (...args) =>
    isWindows
      ? runFetching(['npm', ...args].join(' '), [], { cwd: root, env, shell: true })
      : runFetching('npm', args, { cwd: root, env })
  npm(...how, '--prefer-offline', '--loglevel=error')
  if (isWindows) npm('install', '--no-save', '--loglevel=error', MEDIA_TOOL_FOR_WINDOWS)
  notePackages(root)
}
