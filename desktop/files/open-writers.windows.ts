/*
 * Asks Windows to open the file without sharing it with writers, which is refused while somebody
 * has it open for writing.
 */
import { existsSync } from 'node:fs'
import { toNamespacedPath } from 'node:path'
import koffi from 'koffi'

const READ = 0x80000000
const UNLESS_WRITTEN = 1 | 4 // others may read and move it meanwhile
const EXISTING = 3
const REFUSED = -1

const kernel32 = koffi.load('kernel32.dll')
const openFile = kernel32.func(
  'intptr_t CreateFileW(str16 path, uint32_t access, uint32_t sharing, void* security, uint32_t how, uint32_t flags, void* like)',
)
const closeHandle = kernel32.func('bool CloseHandle(intptr_t handle)')

export async function isBeingWritten(path: string): Promise<boolean> {
  const file = openFile(toNamespacedPath(path), READ, UNLESS_WRITTEN, null, EXISTING, 0, null) as number
  // A missing file is refused as well, but nobody is writing that.
  if (file === REFUSED) return existsSync(path)
  // Until it is closed, this handle would itself keep writers out.
  closeHandle(file)
  return false
}
