import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { type ClipRecipe, makeClip } from '../desktop/media/test/clips.ts'
import { clipsFolderIn } from './kestova.ts'

/** Gives the player clips from before the first start, by the names of their files. */
export function layClips(home: string, clips: Readonly<Record<string, ClipRecipe>>) {
  const folder = clipsFolderIn(home)
  mkdirSync(folder, { recursive: true })
  for (const [name, recipe] of Object.entries(clips)) makeClip(join(folder, name), recipe)
}
