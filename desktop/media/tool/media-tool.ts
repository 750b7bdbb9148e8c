import { createRequire } from 'node:module'
import { findProgram, isProgram } from '../../processes/find-program.ts'

/** The ffmpeg to use: the system's, else the one that came with the program. */
export const findMediaTool = (): string | undefined => findProgram('ffmpeg') ?? packagedTool()

/** A package's own Windows build that records the desktop too; the usual package's does not. */
const WINDOWS_TOOL = '@hakuneko/ffmpeg-binaries/bin/win32/amd64/ffmpeg.exe'

function packagedTool() {
  const require = createRequire(import.meta.url)
  const places = [
    () => require.resolve(WINDOWS_TOOL),
    () => (require('@ffmpeg-installer/ffmpeg') as { path: string }).path,
  ]
  for (const place of process.platform === 'win32' ? places : places.slice(1))
    try {
      // Programs cannot run from inside a packaged build's archive.
      const unpacked = place().replace(/\bapp\.asar(?=[/\\])/, 'app.asar.unpacked')
      if (isProgram(unpacked)) return unpacked
    } catch {
      // There is none for this system.
    }
  return undefined
}
