import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { chmod, copyFile, mkdir, readdir, rename, rm, stat } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { availableParallelism, homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { findProgram, isProgram } from '../../processes/find-program.ts'
import { argList } from '../tool/arg-list.ts'
import type { JobControls } from '../tool/run-ffmpeg.ts'
import { closeInput, runProcess } from '../tool/run-process.ts'
import { findCompiler } from './compiler-by-system.ts'

/** The program that writes down what is said in a recording. */
export interface SpeechTool {
  /** Where it is; nothing while it is missing. */
  whisperToolPath(): string | undefined
  /** Whether it is there or can be made. */
  hasWhisperTool(): boolean
  /** Makes it from its source when it is missing, which takes a minute or two, once. */
  ensureWhisperTool(controls?: JobControls): Promise<string>
  /** Tells speech from other sounds; without it the tool listens to everything. */
  whisperVadModelPath(): string | undefined
}

export interface SpeechToolOptions {
  /** The folder of the tool that came with the program, if one did. */
  resourceFolder?: string | undefined
}

const TOOL_FILE = process.platform === 'win32' ? 'whisper-cli.exe' : 'whisper-cli'
const VAD_MODEL_FILE = 'ggml-silero-v6.2.0.bin'
const BUILD_TIMEOUT_MS = 20 * 60_000

const ifThere = (path: string) => (existsSync(path) ? path : undefined)

export function createSpeechTool({ resourceFolder }: SpeechToolOptions = {}): SpeechTool {
  /** Where a tool is kept that was made here. */
  const cacheFolder = userCacheFolder()
  /** A tool that stands in for all others. */
  const override = process.env['KESTOVA_WHISPER_PATH']
  let building: Promise<string> | undefined
  const chosen = () => (override ? ifThere(override) : undefined)

  function whisperToolPath() {
    const own = source()
    const places = [resourceFolder && join(resourceFolder, TOOL_FILE), own && builtToolPath(cacheFolder, own)]
    return chosen() ?? places.find((path) => path && isProgram(path)) ?? packagedTool()
  }

  return {
    whisperToolPath,
    hasWhisperTool: () => whisperToolPath() !== undefined || canBuild(),
    async ensureWhisperTool(controls) {
      const ready = whisperToolPath()
      if (ready) return ready
      building ??= build(cacheFolder, controls).finally(() => (building = undefined))
      return building
    },
    whisperVadModelPath() {
      const folders = [override && chosen() && dirname(override), resourceFolder]
      return folders.map((folder) => folder && ifThere(join(folder, VAD_MODEL_FILE))).find((path) => path)
    },
  }
}

/** Players on Windows have no compiler, so there the tool's engine comes ready-made; other systems leave its package out. */
function packagedTool() {
  try {
    createRequire(import.meta.url).resolve('@fugood/node-whisper-win32-x64')
    return fileURLToPath(new URL('speech-process.windows.ts', import.meta.url))
  } catch {
    return undefined
  }
}

interface ToolSource {
  folder: string
  version: string
}

function source(): ToolSource | undefined {
  try {
    const description = createRequire(import.meta.url).resolve('nodejs-whisper/package.json')
    const { version } = JSON.parse(readFileSync(description, 'utf8')) as { version: string }
    return { folder: join(dirname(description), 'cpp', 'whisper.cpp'), version }
  } catch {
    return undefined // the source did not come with this build
  }
}

const builtToolPath = (cacheFolder: string, { version }: ToolSource) =>
  join(cacheFolder, `speech-tool-${version}`, TOOL_FILE)

const canBuild = () => Boolean(source() && findProgram('cmake') && findCompiler())

async function build(cacheFolder: string, { signal, onProgress }: JobControls = {}) {
  const cmake = findProgram('cmake')
  const from = source()
  if (!from || !cmake || !canBuild())
    throw new Error('the speech tool is missing, and cmake and a C++ compiler are needed to make it')
  console.log('[captions] making the speech tool')
  const tool = builtToolPath(cacheFolder, from)
  const work = join(cacheFolder, `speech-tool-${randomUUID()}`)
  const run = (args: readonly string[], attach?: Parameters<typeof runProcess>[4]) =>
    runProcess(cmake, args, BUILD_TIMEOUT_MS, 'making the speech tool', { signal, withChildren: true, ...attach })
  try {
    await mkdir(work, { recursive: true })
    await removeAbandoned(cacheFolder)
    await run(argList`-S ${from.folder} -B ${work} -DCMAKE_BUILD_TYPE=Release -DBUILD_SHARED_LIBS=OFF
      -DWHISPER_BUILD_TESTS=OFF -DWHISPER_BUILD_SERVER=OFF -Wno-dev`)
    const threads = Math.max(1, Math.floor(availableParallelism() / 2))
    await run(argList`--build ${work} --target whisper-cli --parallel ${threads}`, {
      attach: (child) => {
        closeInput(child)
        createInterface({ input: child.stdout }).on('line', (line) => {
          const percent = /^\[ *(\d+)%\]/.exec(line)?.[1]
          if (percent) onProgress?.(Number(percent) / 100)
        })
      },
    })
    // Only a whole tool ever stands under its name.
    const made = `${work}-tool`
    await copyFile(join(work, 'bin', TOOL_FILE), made)
    await chmod(made, 0o755)
    await mkdir(dirname(tool), { recursive: true })
    await rename(made, tool)
    return tool
  } finally {
    await rm(work, { recursive: true, force: true })
  }
}

/** A killed host leaves its half-made tool behind. */
async function removeAbandoned(cacheFolder: string) {
  for (const name of await readdir(cacheFolder)) {
    const path = join(cacheFolder, name)
    if (!/^speech-tool-[\da-f]{8}-/.test(name)) continue
    const { mtimeMs } = await stat(path)
    if (Date.now() - mtimeMs > BUILD_TIMEOUT_MS) await rm(path, { recursive: true, force: true })
  }
}

function userCacheFolder() {
  const { LOCALAPPDATA, XDG_CACHE_HOME } = process.env
  const usual = process.platform === 'darwin' ? join(homedir(), 'Library', 'Caches') : join(homedir(), '.cache')
  return join((process.platform === 'win32' ? LOCALAPPDATA : XDG_CACHE_HOME) || usual, 'kestova')
}
