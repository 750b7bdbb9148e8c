/**
 * Edits the one clip of a player's library and is killed on the way, before the N-th change to the disk:
 * `node crashing-edit.js <home> <edit> <N>`. Ends by itself when the edit has fewer steps.
 */
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { createPlayer } from './library-fixture.ts'
import { edits, isEditName } from './sample-edits.ts'

const CHANGES = ['open', 'rename', 'rm'] as const

const [home, name = '', crashAt] = process.argv.slice(2)
const player = createPlayer(home)
const library = player.open()
await library.start()

function crashBeforeChange(number: number) {
  let left = number
  for (const change of CHANGES) {
    const original = fs.promises[change] as (...args: unknown[]) => Promise<unknown>
    const counted = (...args: unknown[]) => {
      left -= 1
      if (left === 0) process.kill(process.pid, 'SIGKILL')
      return original(...args)
    }
    Object.assign(fs.promises, { [change]: counted })
  }
  syncBuiltinESMExports()
}

const clip = library.getClips()[0]
if (!clip || !isEditName(name)) throw new Error(`there is no clip, or no edit named ${name}`)
crashBeforeChange(Number(crashAt))
await edits[name].run(library, clip, player)
process.exit(0)
