// Builds the client and the program if their sources have changed since the last build.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join, posix, relative } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { isAlive } from './earlier-starts.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
/** Holds the built client and programs. */
export const newestBuild = join(root, 'dist')

/** Every file that starts as a process or thread of its own. Once built, it starts in a third of the time. */
const programs = [
  'desktop/main',
  'desktop/camera/lag-worker',
  'desktop/media/speech/speech-process.windows',
  'desktop/platform/input/input-reader',
  'desktop/platform/input/key-hook-process',
  'desktop/platform/input/key-hook-process.windows',
  'desktop/platform/sample-game/sample-game',
  'desktop/platform/sidecar/window-reader',
  'desktop/runtime/tray/tray-process.windows',
  'desktop/streams/social/social-worker',
  'desktop/voice/phrase-worker',
  'standins/service/main',
  'standins/service/media/decode-heic',
]

/** A hash of the sources, the same on every system. */
function stampOf(sources) {
  const files = sources.flatMap((name) => {
    const source = join(root, name)
    if (!statSync(source).isDirectory()) return [source]
    const entries = readdirSync(source, { recursive: true, withFileTypes: true })
    const parts = entries.filter((entry) => entry.isFile() && !entry.name.endsWith('.test.ts'))
    return parts.map((entry) => join(entry.parentPath, entry.name))
  })
  const lines = files.map((path) => {
    const { size, mtimeMs } = statSync(path)
    return `${relative(root, path).replaceAll('\\', '/')}:${size}:${Math.floor(mtimeMs)}`
  })
  return createHash('sha256').update(lines.toSorted().join('\n')).digest('hex')
}

/** What takes longer has been broken off, and another process may have its number by then. */
const LONGEST_TURN_MS = 1_200_000

function isTaken(turnFile) {
  try {
    const { mtimeMs } = statSync(turnFile)
    return isAlive(Number(readFileSync(turnFile, 'utf8')), mtimeMs) && Date.now() - mtimeMs < LONGEST_TURN_MS
  } catch {
    return false
  }
}

function takeTurn(turnFile) {
  try {
    writeFileSync(turnFile, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (error.code !== 'EEXIST') {
      rmSync(turnFile, { force: true }) // on a full disk it is there, but empty
      throw error
    }
    if (!isTaken(turnFile)) rmSync(turnFile, { force: true })
    return false
  }
}

/** Lets one start, build or installation wait for another. Two at once would get in each other's way. */
export async function inTurn(name, work) {
  const turnFile = join(newestBuild, `${name}.turn`)
  mkdirSync(dirname(turnFile), { recursive: true })
  for (let tries = 0; !takeTurn(turnFile); tries += 1) {
    if (tries === 5) console.log('Waiting for another start, which is installing or building')
    await delay(200)
  }
  const release = () => rmSync(turnFile, { force: true })
  process.once('exit', release)
  try {
    return await work()
  } finally {
    release()
    process.off('exit', release)
  }
}

const stampFileOf = (name, build = newestBuild) => join(build, name, '.built-from')
/** What a part of a build was made from. */
function builtFrom(name, build) {
  const stampFile = stampFileOf(name, build)
  return existsSync(stampFile) ? readFileSync(stampFile, 'utf8') : undefined
}
/** Tells a build from all others. */
export const idOf = (build) => `${builtFrom('program', build)} ${builtFrom('client', build)}`

/**
 * Builds unless the result in `dist` fits its sources already. Returns whether the result is good. `before` is called
 * before a build replaces another, and can prevent that by returning false.
 */
async function keepBuilt(name, sources, build, { always = false, before = () => true } = {}) {
  const wantedStamp = () => stampOf([...sources, 'package.json', 'package-lock.json'])
  const isBuilt = () => !always && builtFrom(name) === wantedStamp()
  if (isBuilt()) return true
  return inTurn(name, async () => {
    if (isBuilt()) return true // by the build that this one has waited for
    if (!(await before())) return false
    const stamp = wantedStamp()
    rmSync(stampFileOf(name), { force: true }) // an interrupted build leaves some files
    if (!(await build())) return false
    writeFileSync(stampFileOf(name), stamp)
    return true
  })
}

/** Loaded by a child process, so that it ends with this one. If this one is killed, it would disturb the next build. */
const endWithParent = `data:text/javascript,process.once('disconnect', process.exit).channel.unref()`

async function runVite() {
  console.log('Building the pages, which takes up to a minute')
  const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js')
  const child = spawn(process.execPath, ['--import', endWithParent, vite, 'build', '--logLevel', 'warn'], {
    cwd: root,
    env: { ...process.env, NODE_ENV: 'production' }, // a test runner has another
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  })
  const [status] = await once(child, 'exit')
  return status === 0
}

/** Lets built code find the files beside its sources, even after the whole project has been moved. */
const ownPlaces = {
  name: 'own-places',
  transform: {
    filter: { id: /\.ts$/, code: /import\.meta\./ },
    handler(code, id) {
      const source = relative(root, id).replaceAll('\\', '/')
      return code
        .replaceAll('import.meta.dirname', `__sourcePath('${posix.dirname(source)}')`)
        .replaceAll('import.meta.filename', `__sourcePath('${source}')`)
        .replaceAll('import.meta.url', `__sourceUrl('${source}')`)
    },
  },
}

/** The variables that `ownPlaces` uses, for the top of each file. */
const places = `import { fileURLToPath as __toPath } from 'node:url'
const __sourceUrl = (source) => import.meta.url.slice(0, import.meta.url.lastIndexOf('/dist/') + 1) + source
const __sourcePath = (source) => __toPath(__sourceUrl(source))`

async function bundlePrograms() {
  console.log('Building the programs')
  const { build } = await import('rolldown')
  try {
    await build({
      cwd: root,
      platform: 'node',
      input: Object.fromEntries(programs.map((name) => [name, `${name}.ts`])),
      // Packages aren't bundled, because native ones can't be. Only zod is: it has many small modules that all programs
      // load.
      external: (id) => /^[\w@][^:]*$/.test(id) && id !== 'zod' && !programs.includes(id.replace(/\.ts$/, '')),
      plugins: [ownPlaces],
      output: {
        dir: join(newestBuild, 'program'),
        cleanDir: true, // as `emptyOutDir` for the pages
        chunkFileNames: 'shared/[name]-[hash].js',
        banner: places,
      },
    })
    return true
  } catch (error) {
    console.error(error.message)
    return false
  }
}

export const buildClient = (options) =>
  keepBuilt(
    'client',
    ['client', 'shared', 'desktop/pages', 'scripts/licences', 'scripts/licences.ts', 'vite.config.ts'],
    runVite,
    options,
  )

export const buildPrograms = (options) =>
  keepBuilt('program', ['desktop', 'shared', 'standins', 'client/i18n', 'scripts/build.mjs'], bundlePrograms, options)

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const built = [await buildPrograms({ always: true }), await buildClient({ always: true })]
  process.exit(built.every(Boolean) ? 0 : 1)
}
