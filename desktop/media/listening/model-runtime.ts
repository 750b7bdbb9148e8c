import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { system32 } from '../../processes/system32.windows.ts'

const FILES = ['msvcp140', 'msvcp140_1', 'msvcp140_atomic_wait', 'vcruntime140', 'vcruntime140_1']

/** Whether the player must install Microsoft's Visual C++ runtime before the sound models can run. */
export const lacksModelRuntime = (folder = system32): boolean =>
  process.platform === 'win32' && !FILES.every((name) => existsSync(join(folder, `${name}.dll`)))
