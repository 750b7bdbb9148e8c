import { spawn } from 'node:child_process'
import { cp, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, parse, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { findProgram } from '../../processes/find-program.ts'
import type { SystemServices } from '../runtime.ts'
import { runProgram } from './run-program.ts'

export type FileManager = Pick<SystemServices, 'reveal' | 'openFolder' | 'moveToTrash'>

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  )

async function openOnLinux(path: string) {
  return (await runProgram('xdg-open', [path])).ok
}

async function revealOnLinux(path: string) {
  const target = [
    '--session',
    '--dest',
    'org.freedesktop.FileManager1',
    '--object-path',
    '/org/freedesktop/FileManager1',
  ]
  const method = 'org.freedesktop.FileManager1.ShowItems'
  const address = pathToFileURL(path).href.replaceAll("'", '%27')
  const { ok } = await runProgram('gdbus', ['call', ...target, '--method', method, `['${address}']`, ''])
  return ok || openOnLinux(dirname(path))
}

/** Windows' file manager reads its command line in a way of its own, and reports failure when it succeeds. */
function startExplorer(argument: string): Promise<boolean> {
  return new Promise((done) => {
    const child = spawn('explorer.exe', [argument], { stdio: 'ignore', windowsVerbatimArguments: true })
    child.once('error', () => done(false))
    child.once('spawn', () => done(true))
  })
}

/** The trash of the user's home, as Linux desktops share it. */
async function trashByHand(path: string) {
  const trash = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local', 'share'), 'Trash')
  await mkdir(join(trash, 'files'), { recursive: true })
  await mkdir(join(trash, 'info'), { recursive: true })
  const { name, ext } = parse(path)
  const deletedAt = new Date().toISOString().slice(0, 19)
  const info = `[Trash Info]\nPath=${pathToFileURL(path).pathname}\nDeletionDate=${deletedAt}\n`
  for (let copy = 1; ; copy++) {
    const free = copy === 1 ? name + ext : `${name}.${copy}${ext}`
    const infoFile = join(trash, 'info', `${free}.trashinfo`)
    try {
      await writeFile(infoFile, info, { flag: 'wx' })
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue
      throw error
    }
    const target = join(trash, 'files', free)
    try {
      await rename(path, target).catch(async (error: NodeJS.ErrnoException) => {
        if (error.code !== 'EXDEV') throw error
        await cp(path, target, { recursive: true })
        await rm(path, { recursive: true })
      })
      return
    } catch (error) {
      await rm(infoFile, { force: true })
      throw error
    }
  }
}

async function trashOnWindows(path: string) {
  // The path comes in as input, so that no name of a file can become part of the script.
  const script = [
    'Add-Type -AssemblyName Microsoft.VisualBasic',
    '[Console]::InputEncoding = [Text.Encoding]::UTF8',
    '$path = [Console]::In.ReadToEnd()',
    "[Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($path, 'OnlyErrorDialogs', 'SendToRecycleBin')",
  ].join('; ')
  return (await runProgram('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script], { input: path })).ok
}

export function createFileManager(): FileManager {
  const isWindows = process.platform === 'win32'
  return {
    async reveal(path) {
      const full = resolve(path)
      if (!(await exists(full))) return false
      return isWindows ? startExplorer(`/select,"${full}"`) : revealOnLinux(full)
    },
    async openFolder(path) {
      const full = resolve(path)
      if (!(await exists(full))) return false
      return isWindows ? startExplorer(`"${full}"`) : openOnLinux(full)
    },
    async moveToTrash(path) {
      const full = resolve(path)
      if (!(await exists(full))) return false
      if (isWindows) return trashOnWindows(full)
      if (findProgram('gio') && (await runProgram('gio', ['trash', '--', full])).ok) return true
      try {
        await trashByHand(full)
        return true
      } catch (error) {
        console.warn('[runtime] could not move a file to the trash', error)
        return false
      }
    },
  }
}
