/*
 * Finds an editor on a Windows machine and starts it. Each entry of `editors` turns environment
 * variables into paths to try and the exported file into arguments. `findEditor` takes the first
 * path that `isProgram` accepts, so the order of the places is the order of preference.
 * `launchEditor` looks the program up anew on each call.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { ClipExportTarget } from '../../../shared/bridge/exports.ts'
import { isProgram } from '../../processes/find-program.ts'
import { startDetached } from '../../processes/start-detached.ts'

type Environment = Readonly<Record<string, string | undefined>>

/**
 * An unset or empty variable becomes an empty array, which `flatMap` drops. The set removes
 * repeats, since both program variables often name the same folder.
 */
const foldersOf = (environment: Environment, ...names: readonly string[]) => [
  ...new Set(names.flatMap((name) => environment[name] || [])),
]
const programFolders = (environment: Environment) => foldersOf(environment, 'ProgramFiles', 'ProgramW6432')

/**
 * Takes the first four digits in a row: a name ending in "2024" gives 2024. A name without them
 * gives 0 and sorts behind the dated ones.
 */
const yearOf = (folder: string) => Number(/\d{4}/.exec(folder)?.[0] ?? 0)

/** Adobe installs each year's version beside the others; the newest comes first. */
function adobeFolders(environment: Environment, product: string): string[] {
  return programFolders(environment).flatMap((folder) => {
    const adobe = join(folder, 'Adobe')
    try {
      const versions = readdirSync(adobe).filter((name) => name.startsWith(product))
      // The order by year holds within one program folder; the results of the folders follow each
      // other.
      return versions.toSorted((a, b) => yearOf(b) - yearOf(a)).map((name) => join(adobe, name))
    } catch {
      return [] // nothing of Adobe's is installed there
    }
  })
}

interface Editor {
  /** Where its program may lie. */
  places: (environment: Environment) => string[]
  args: (file: string) => string[]
}

const editors: Readonly<Record<ClipExportTarget, Editor>> = {
  premiere: {
    places: (environment) =>
      adobeFolders(environment, 'Adobe Premiere Pro').map((folder) => join(folder, 'Adobe Premiere Pro.exe')),
    args: (file) => [file],
  },
  aftereffects: {
    places: (environment) =>
      adobeFolders(environment, 'Adobe After Effects').map((folder) => join(folder, 'Support Files', 'AfterFX.exe')),
    // With `-r`, After Effects runs the file as a script instead of opening it as a project.
    args: (file) => ['-r', file],
  },
  resolve: {
    places: (environment) =>
      programFolders(environment).map((folder) => join(folder, 'Blackmagic Design', 'DaVinci Resolve', 'Resolve.exe')),
    // The editor is started without the file, so the export is not opened in it.
    args: () => [],
  },
  capcut: {
    places: (environment) =>
      [...foldersOf(environment, 'LOCALAPPDATA'), ...programFolders(environment)].flatMap((folder) => [
        join(folder, 'CapCut', 'Apps', 'CapCut.exe'),
        join(folder, 'CapCut', 'CapCut.exe'),
      ]),
    args: () => [],
  },
}

export const findEditor = (target: ClipExportTarget, environment: Environment = process.env) =>
  editors[target].places(environment).find(isProgram)

/** Starts the editor with what was exported for it, as far as it takes files. False when it is not on this machine. */
export async function launchEditor(target: ClipExportTarget, file: string): Promise<boolean> {
  const program = findEditor(target)
  // The result is false both without a program and when `startDetached` says so.
  return program !== undefined && startDetached(program, editors[target].args(file))
}
