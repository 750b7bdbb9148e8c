/*
 * Generates the built-in and sample sounds with ffmpeg from their recipes, on the first request
 * for each file. whenMade finds the recipe by the slug in the file name, and calls for the same
 * slug go through one shared task. Files that exist already are left alone.
 */
import { existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { moveFile } from '../../../desktop/files/move-file.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import type { MediaTool } from '../media/media-tool.ts'
import { builtInSounds } from './built-in-sounds.ts'
import type { Recipe } from './recipes.ts'
import { sharedSounds } from './samples.ts'

const recipes = new Map<string, Recipe>(Object.entries({ ...builtInSounds, ...sharedSounds }))

export interface SoundMaker {
  /** Resolves when this file exists, and at once for any other. */
  whenMade(file: string): Promise<void>
}

/** Makes each sound when it is first needed. */
export function createSoundMaker({ pathOf, tool }: { pathOf: (file: string) => string; tool: MediaTool }): SoundMaker {
  const making = createSharedTasks<void>()

  async function make(path: string, { seconds, wave, through }: Recipe) {
    if (existsSync(path)) return
    mkdirSync(dirname(path), { recursive: true })
    // A fade over the last 0.05 seconds avoids a click at the end. A sound of 1.4 seconds starts
    // to fade at 1.35.
    const ends = `afade=out:st=${Math.max(0, seconds - 0.05)}:d=0.05,alimiter=limit=0.9`
    const source = `aevalsrc='${wave}':s=48000:d=${seconds}`
    const filters = [through, ends].filter(Boolean).join()
    const output = `-t ${seconds} -c:a aac -b:a 128k -f ipod`.split(' ')
    // Written under another name first, so that existsSync never takes a half-written file for a
    // finished one. That ending tells ffmpeg nothing, hence the explicit format.
    await tool.run(['-f', 'lavfi', '-i', source, '-af', filters, ...output, `${path}.part`])
    await moveFile(`${path}.part`, path)
  }

  return {
    async whenMade(file) {
      const slug = /^sounds\/([a-z-]+)\.m4a$/.exec(file)?.[1] ?? ''
      const recipe = recipes.get(slug)
      if (recipe) await making.share(slug, () => make(pathOf(file), recipe))
    },
  }
}
