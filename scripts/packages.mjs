// Installs the packages that the program is made with, when others are there or none. Plain Node, no packages.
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

/** From then on a start takes the packages in this folder for those that the program is made with. */
export const notePackages = (folder) => writeFileSync(installedLock(folder), wantedLock())

export function installPackages() {
  const file = installedLock(root)
  if (existsSync(file) && readFileSync(file, 'utf8') === wantedLock()) return
  console.log('Installing packages')
  // What is there is only brought up to date: a Kestova that runs may still need it.
  const how = existsSync(dirname(file)) ? ['install', '--no-save'] : ['ci']
  // The sound models run on the processor; what drives graphics cards would be a download of its own.
  const env = { ...trustingSystem(), ONNXRUNTIME_NODE_INSTALL: 'skip' }
  // Native packages without a ready build for this machine are compiled; Node's own headers may lie beside it.
  const nodeFolder = join(dirname(process.execPath), '..')
  if (existsSync(join(nodeFolder, 'include', 'node', 'node.h'))) env.npm_config_nodedir ??= nodeFolder
  const isWindows = process.platform === 'win32'
  const options = { cwd: root, env, shell: isWindows }
  runFetching('npm', [...how, '--prefer-offline', '--loglevel=error'], options)
  if (isWindows) runFetching('npm', ['install', '--no-save', '--loglevel=error', MEDIA_TOOL_FOR_WINDOWS], options)
  notePackages(root)
}
