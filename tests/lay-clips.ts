import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { type ClipRecipe, makeClip } from '../desktop/media/test/clips.ts'
import { clipsFolderIn } from './kestova.ts'

/** Puts clips into the player's folder before the first start, named as given. */
export function layClips(home: string, clips: Readonly<Record<string, ClipRecipe>>) {
  const folder = clipsFolderIn(home)
  mkdirSync(folder, { recursive: true })
  for (const [name, recipe] of Object.entries(clips)) makeClip(join(folder, name), recipe)
}
