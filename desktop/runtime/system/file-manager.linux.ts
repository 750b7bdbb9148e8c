import { cp, mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, parse } from 'node:path'
import { pathToFileURL } from 'node:url'
import { findProgram } from '../../processes/find-program.ts'
import type { FileManager } from './file-manager.ts'
import { runProgram } from './run-program.ts'

export const fileManager: FileManager = {
  reveal: revealFile,
  openFolder: openPath,
  async moveToTrash(path) {
    if (findProgram('gio') && (await runProgram('gio', ['trash', '--', path])).ok) return true
    await trashByHand(path)
    return true
  },
}

async function openPath(path: string) {
  return (await runProgram('xdg-open', [path])).ok
}

async function revealFile(path: string) {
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
  return ok || openPath(dirname(path))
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
