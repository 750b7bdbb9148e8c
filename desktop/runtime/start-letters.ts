import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync, watch } from 'node:fs'
import { readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { LINK_SCHEME } from '../../shared/link-scheme.ts'
import { whileLocked } from '../files/move-file.ts'

const LETTER = /^start-[\da-f-]{36}\.json$/
/** Generous, because an instance that has only just started may be busy. */
const ANSWER_MS = 5000
const LOOK_MS = 50

/**
 * Passes this start's arguments to the running instance as a file, in a folder that only this user's programs can open.
 * Needed where the socket can't be used: a program without administrator rights can't reach the socket of one with
 * them, and on Windows the pipe may belong to another account. Answers whether the file was read.
 */
export async function leaveLetter(folder: string, startArguments: readonly string[]): Promise<boolean> {
  const letter = join(folder, `start-${randomUUID()}.json`)
  const draft = `${letter}.tmp`
  await writeFile(draft, JSON.stringify(startArguments))
  await whileLocked(() => rename(draft, letter))
  for (let waitedMs = 0; waitedMs < ANSWER_MS; waitedMs += LOOK_MS) {
    await delay(LOOK_MS)
    if (!existsSync(letter)) return true
  }
  await rm(letter, { force: true })
  return false
}

const isLink = (argument: unknown) => typeof argument === 'string' && argument.startsWith(`${LINK_SCHEME}://`)

/**
 * Reads such files, those that are there and those to come, and passes on the links in them, but no other arguments.
 * Returns a function that ends this.
 */
export function readLetters(folder: string, onLetter: (links: readonly string[]) => void): () => void {
  async function read(name: string) {
    if (!LETTER.test(name)) return
    const letter = join(folder, name)
    try {
      const startArguments = JSON.parse(await whileLocked(() => readFile(letter, 'utf8'))) as unknown[]
      await whileLocked(() => rm(letter))
      onLetter(startArguments.filter(isLink) as string[])
    } catch {
      // Read already, or no letter of ours.
    }
  }

  try {
    const watcher = watch(folder, { persistent: false }, (_, name) => void read(name ?? ''))
    watcher.on('error', () => watcher.close()) // the folder went away
    for (const name of readdirSync(folder)) void read(name)
    return () => watcher.close()
  } catch (error) {
    console.warn('[runtime] starts with other rights will not be heard', error)
    return () => {}
  }
}
