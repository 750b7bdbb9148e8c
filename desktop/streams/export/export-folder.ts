import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { safeCaptureName } from '../../files/capture-names.ts'
import { hasRoomFor } from '../../files/free-bytes.ts'

const SPARE_BYTES = 64 * 1024 * 1024

export const hasRoomForExport = (estimatedBytes: number, folder: string) =>
  hasRoomFor(1.1 * estimatedBytes + SPARE_BYTES, folder)

/** The folder beside a recording that its moments are cut into. */
export const clipsFolderName = (recording: string) => `${safeCaptureName(parse(recording).name)} clips`

/** Whether a folder holds clips that were cut from one of the recordings beside it. */
export function isClipsFolder(folder: string, neighbours: readonly string[]): boolean {
  const name = folder.replace(/ \(\d+\)$/, '') // of a later export
  return name.endsWith(' clips') && neighbours.some((each) => clipsFolderName(each) === name)
}

/** Exports into a new folder. An export that fails leaves nothing. */
export async function inNewFolder<T>(
  parent: string,
  name: string,
  fill: (folder: string) => Promise<T | undefined>,
): Promise<T | undefined> {
  let folder = join(parent, name)
  for (let number = 2; existsSync(folder); number += 1) folder = join(parent, `${name} (${number})`)
  await mkdir(folder, { recursive: true })
  let filled: T | undefined
  try {
    filled = await fill(folder)
    return filled
  } finally {
    if (filled === undefined) await rm(folder, { recursive: true, force: true, maxRetries: 3, retryDelay: 200 })
  }
}
