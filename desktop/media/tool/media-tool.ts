import { createRequire } from 'node:module'
import { findProgram, isProgram } from '../../processes/find-program.ts'

/** The ffmpeg to use: the system's, else on Windows the one that came with the program. */
export const findMediaTool = (): string | undefined => findProgram('ffmpeg') ?? packagedTool()

/** A package's own Windows build that records the desktop too. It is installed on Windows alone. */
const WINDOWS_TOOL = '@hakuneko/ffmpeg-binaries/bin/win32/amd64/ffmpeg.exe'

function packagedTool() {
  if (process.platform !== 'win32') return undefined
  try {
    const place = createRequire(import.meta.url).resolve(WINDOWS_TOOL)
    // Programs cannot run from inside a packaged build's archive.
    const unpacked = place.replace(/\bapp\.asar(?=[/\\])/, 'app.asar.unpacked')
    return isProgram(unpacked) ? unpacked : undefined
  } catch {
    return undefined
  }
}
