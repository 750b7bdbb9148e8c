import { existsSync, readFileSync, readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** How long replaced files are kept: a running Kestova still loads parts of itself from them. */
const KEPT_MS = 24 * 3_600_000

/**
 * Deletes a folder's files of earlier builds, a day after another build has replaced them. Call this after a build that
 * began at `begunMs`. The files of the one before get the time of this one, as they may be weeks old and still in use.
 */
export function deleteReplaced(folder, begunMs) {
  const marker = join(folder, '.build-begun')
  const lastBegunMs = existsSync(marker) ? Number(readFileSync(marker, 'utf8')) : 0
  for (const name of readdirSync(folder, { recursive: true })) {
    const path = join(folder, name)
    const file = statSync(path)
    if (!file.isFile() || file.mtimeMs >= begunMs) continue
    const replaced = new Date(begunMs - 1)
    if (file.mtimeMs >= lastBegunMs) utimesSync(path, replaced, replaced)
    else if (begunMs - file.mtimeMs > KEPT_MS) rmSync(path)
  }
  writeFileSync(marker, `${begunMs}`)
}
