import { spawn } from 'node:child_process'
import { promisify } from 'node:util'
import koffi from 'koffi'
import type { FileManager } from './file-manager.ts'

const DELETE = 3
/**
 * Moves to the recycle bin without asking or showing anything. If a file doesn't fit into the bin, Windows still asks.
 */
const TO_BIN_QUIETLY = 0x40 | 0x10 | 0x4 | 0x400 | 0x4000

export const fileManager: FileManager = {
  reveal: (path) => startExplorer(`/select,"${path}"`),
  openFolder: (path) => startExplorer(`"${path}"`),
  moveToTrash,
}

/** Windows' file manager reads its command line in a way of its own, and reports failure when it succeeds. */
function startExplorer(argument: string): Promise<boolean> {
  return new Promise((done) => {
    const child = spawn('explorer.exe', [argument], { stdio: 'ignore', windowsVerbatimArguments: true })
    child.once('error', () => done(false))
    child.once('spawn', () => done(true))
  })
}

koffi.struct('FileOperation', {
  window: 'void*',
  what: 'uint32_t',
  from: 'void*',
  to: 'void*',
  flags: 'uint16_t',
  wasAborted: 'int32_t',
  names: 'void*',
  title: 'void*',
})
const operate = koffi.load('shell32.dll').func('int SHFileOperationW(_Inout_ FileOperation* operation)')

async function moveToTrash(path: string) {
  const operation = {
    window: null,
    what: DELETE,
    from: Buffer.from(`${path}\0\0`, 'utf16le'),
    to: null,
    flags: TO_BIN_QUIETLY,
    wasAborted: 0, // Windows answers here
    names: null,
    title: null,
  }
  const result = (await promisify(operate.async)(operation)) as number
  return result === 0 && operation.wasAborted === 0
}
