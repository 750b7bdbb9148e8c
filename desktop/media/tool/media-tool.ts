import { createRequire } from 'node:module'
import { findProgram, isProgram } from '../../processes/find-program.ts'

/** The ffmpeg to use: the one that a setting names, the system's, else the one that came with the program. */
export function findMediaTool({ setting }: { setting?: string | undefined } = {}): string | undefined {
  return setting && isProgram(setting) ? setting : (findProgram('ffmpeg') ?? packagedTool())
}

function packagedTool() {
  try {
    const { path } = createRequire(import.meta.url)('@ffmpeg-installer/ffmpeg') as { path: string }
    // Programs cannot run from inside a packaged build's archive.
    const unpacked = path.replace(/\bapp\.asar(?=[/\\])/, 'app.asar.unpacked')
    return isProgram(unpacked) ? unpacked : undefined
  } catch {
    return undefined // there is none for this system
  }
}
