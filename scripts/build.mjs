// Builds the client when anything that it is made of has changed since the last build.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const stampFile = join(root, 'dist', 'client', '.built-from')
const sources = ['client', 'shared', 'desktop/pages', 'vite.config.ts', 'package-lock.json']

function sourceStamp() {
  const hash = createHash('sha256')
  const add = (path) => {
    const { size, mtimeMs } = statSync(join(root, path))
    hash.update(`${path}:${size}:${mtimeMs}\n`)
  }
  for (const source of sources) {
    if (!existsSync(join(root, source))) continue
    if (!statSync(join(root, source)).isDirectory()) add(source)
    else
      for (const entry of readdirSync(join(root, source), { recursive: true, withFileTypes: true }))
        if (entry.isFile()) add(join(entry.parentPath, entry.name).slice(root.length + 1))
  }
  return hash.digest('hex')
}

/** True when the built client is up to date, if need be after a build. */
export function buildClient({ always = false } = {}) {
  const stamp = sourceStamp()
  if (!always && existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return true
  const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js')
  const { status } = spawnSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], { cwd: root, stdio: 'inherit' })
  if (status !== 0) return false
  writeFileSync(stampFile, stamp)
  return true
}

if (process.argv[1] === fileURLToPath(import.meta.url)) process.exit(buildClient({ always: true }) ? 0 : 1)
