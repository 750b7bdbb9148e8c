import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { runProgram } from './run-program.ts'

const ATTRIBUTES = ['application', 'kestova', 'purpose', 'local-secrets']
/** A locked keyring asks its user for the password first. */
const ANSWER_MS = 10 * 60_000

const run = promisify(execFile)

/** Undefined when the keyring has no such key, and also when its user leaves it locked. */
async function lookUp(secretTool: string): Promise<Buffer | undefined> {
  try {
    const { stdout } = await run(secretTool, ['lookup', ...ATTRIBUTES], { timeout: ANSWER_MS })
    return stdout ? Buffer.from(stdout.trim(), 'base64') : undefined
  } catch (error) {
    const { code, stderr } = error as { code?: number | string; stderr?: string }
    if (code === 1 && !stderr) return undefined
    throw new Error(`the keyring does not answer ${stderr?.trim() ?? ''}`, { cause: error })
  }
}

/**
 * Asks the keyring for the key of the user's secrets, and stores a new one if it has none. Not if it has had one
 * before: that would be replaced, and with it all secrets would be lost.
 */
export async function askKeyring(
  secretTool: string,
  { hasKey, newKey }: { hasKey: boolean; newKey: () => Buffer },
): Promise<Buffer | undefined> {
  const key = await lookUp(secretTool)
  if (key) return key
  if (hasKey) throw new Error('the keyring stays locked; new secrets are encrypted with the key file')
  const input = newKey().toString('base64')
  await runProgram(secretTool, ['store', '--label', 'Kestova', ...ATTRIBUTES], { input, timeoutMs: ANSWER_MS })
  return lookUp(secretTool) // read back, to have what the keyring has really stored
}
