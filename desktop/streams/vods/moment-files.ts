import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { VodMoment, VodRecord } from '../../../shared/records/vod.ts'
import { createJsonFile, type JsonFile } from '../../files/json-file.ts'
import { parseMoments } from './parse-vod-index.ts'

/**
 * The moments of each recording, in a file of its own. They are the largest part of a record but hardly ever change,
 * while the rest is written again with each pin that the player sets.
 */
export interface MomentFiles {
  read(id: string): VodMoment[]
  /** Whether the file on the disk holds just these. */
  holds(vod: VodRecord): boolean
  /** Writes what is not held yet. */
  keep(vods: readonly VodRecord[]): Promise<void>
  remove(id: string): Promise<void>
}

export function createMomentFiles(userData: string): MomentFiles {
  const files = new Map<string, JsonFile<VodMoment[]>>()
  /** What is not on the disk yet. */
  const unwritten = new Map<string, VodMoment[]>()
  const pathOf = (id: string) => join(userData, 'kestova-vod-moments', `${id}.json`)

  function fileOf(id: string) {
    const file =
      files.get(id) ??
      createJsonFile<VodMoment[]>({
        path: pathOf(id),
        parse: parseMoments,
        empty: () => [],
        warn: (message, error, during) => console.warn(`[vod] failed to ${during} a stream's moments:`, message, error),
      })
    files.set(id, file)
    return file
  }

  function holds({ id, moments }: VodRecord) {
    if (unwritten.has(id)) return false
    const { current } = fileOf(id)
    return current === moments || (current.length === 0 && moments.length === 0)
  }

  return {
    read: (id) => fileOf(id).current,
    holds,
    async keep(vods) {
      for (const { id, moments } of vods.filter((vod) => !holds(vod))) {
        unwritten.set(id, moments)
        await fileOf(id).write(moments)
        if (unwritten.get(id) === moments) unwritten.delete(id)
      }
    },
    async remove(id) {
      files.delete(id)
      await rm(pathOf(id), { force: true }).catch((error: unknown) =>
        console.warn('[vod] the moments of a deleted stream could not be removed', error),
      )
    },
  }
}
