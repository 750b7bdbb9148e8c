import { execFile } from 'node:child_process'
import { createReadStream, createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { Unzip, UnzipInflate } from 'fflate'
import { messageOf } from '../../../shared/message-of.ts'
import { downloadChecked, type ExpectedFile } from '../../files/download-checked.ts'
import { moveFile } from '../../files/move-file.ts'
import { isProgram } from '../../processes/find-program.ts'

const PROGRAM = 'ffmpeg.exe'
const ANSWER_TIMEOUT_MS = 30_000

interface PublishedTool extends ExpectedFile {
  address: string
  /** The folder of the programs in the archive. */
  programs: string
}

/** The first to record a game's own window. */
const PUBLISHED: PublishedTool = {
  address: 'https://github.com/GyanD/codexffmpeg/releases/download/8.1.2/ffmpeg-8.1.2-essentials_build.zip',
  sha256: 'db580001caa24ac104c8cb856cd113a87b0a443f7bdf47d8c12b1d740584a2ec',
  bytes: 300_000_000,
  mayBeSmaller: true,
  programs: 'ffmpeg-8.1.2-essentials_build/bin',
}

/** A media tool for Windows that no package holds. */
export interface NewerMediaTool {
  /** Undefined until it has been fetched. */
  path(): string | undefined
  /** Fetches it where it is missing. Without it, everything goes on with the tool that came with the program. */
  fetch(): Promise<void>
}

export function createNewerMediaTool(folder: string, published = PUBLISHED): NewerMediaTool {
  // Another version gets another name, because the one before may still run.
  const program = join(folder, `${published.sha256.slice(0, 8)}-${PROGRAM}`)
  const archive = join(folder, 'archive.zip')
  const unpacked = join(folder, `new-${PROGRAM}`)

  return {
    path: () => (isProgram(program) ? program : undefined),
    async fetch() {
      if (isProgram(program)) return
      try {
        await downloadChecked(published.address, archive, published)
        await pipeline(unzip(archive, `${published.programs}/${PROGRAM}`), createWriteStream(unpacked, { mode: 0o755 }))
        await promisify(execFile)(unpacked, ['-version'], { timeout: ANSWER_TIMEOUT_MS, windowsHide: true })
        await moveFile(unpacked, program)
        console.log('[media tool] a newer one is there')
      } catch (error) {
        console.warn(`[media tool] there is no newer one yet: ${messageOf(error)}`)
      } finally {
        await Promise.all([archive, unpacked].map((file) => rm(file, { force: true })))
      }
    },
  }
}

/** The content of one file in an archive. */
async function* unzip(archive: string, name: string) {
  let content: Uint8Array[] = []
  let isWhole = false
  const reader = new Unzip((file) => {
    if (file.name !== name) return
    file.ondata = (error, data, isLast) => {
      if (error) throw error
      content.push(data)
      isWhole = isLast
    }
    file.start()
  })
  reader.register(UnzipInflate)
  for await (const chunk of createReadStream(archive) as AsyncIterable<Buffer>) {
    reader.push(chunk)
    yield* content
    content = []
    if (isWhole) return
  }
  throw new Error(`${name} is not in the archive`)
}
