import { statSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createSecrets } from './secrets.ts'

const newKeyFile = () => join(newTempFolder('secrets'), 'keys', 'secrets.key')
beforeEach(() => void vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '')) // the tester's own keyring stays as it is

test.runIf(process.platform !== 'win32')(
  'a secret is unreadable on disk, survives a restart, and opens with its own key alone',
  () => {
    const keyFile = newKeyFile()
    const data = createSecrets({ keyFile }).encrypt('the token ✓')
    expect(Buffer.from(data).includes('token')).toBe(false)
    expect(createSecrets({ keyFile }).decrypt(data)).toBe('the token ✓')
    expect(statSync(keyFile).mode & 0o077).toBe(0)

    const other = createSecrets({ keyFile: newKeyFile() })
    other.encrypt('makes a key')
    expect(() => other.decrypt(data)).toThrow('authenticate')
    data[data.length - 1] = (data.at(-1) ?? 0) ^ 1
    expect(() => createSecrets({ keyFile }).decrypt(data)).toThrow('authenticate')
  },
)

test('a machine that cannot encrypt says so', () => {
  const secrets = createSecrets({ keyFile: newKeyFile(), isOff: true })
  expect(secrets.isAvailable()).toBe(false)
  expect(() => secrets.encrypt('x')).toThrow('cannot encrypt')
})
