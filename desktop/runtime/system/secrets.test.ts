import { existsSync, mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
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
    expect(() => createSecrets({ keyFile }).decrypt(Buffer.from('of another kind'))).toThrow('no key')
  },
)

/** A keyring of files: its key, whether it is locked, and how often it was asked for the key. */
function fakeKeyring() {
  const folder = newTempFolder('keyring')
  mkdirSync(join(folder, 'bin'))
  const script = `#!/bin/sh
case $1 in
  lookup) echo >> '${folder}/asked'; [ ! -e '${folder}/locked' ] && cat '${folder}/key' 2>/dev/null ;;
  store) cat > '${folder}/key' ;;
esac`
  writeFileSync(join(folder, 'bin', 'secret-tool'), script, { mode: 0o755 })
  vi.stubEnv('PATH', `${join(folder, 'bin')}:${process.env['PATH']}`)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/none')
  return {
    key: () => readFileSync(join(folder, 'key'), 'utf8'),
    timesAsked: () => readFileSync(join(folder, 'asked'), 'utf8').length,
    lock: () => writeFileSync(join(folder, 'locked'), ''),
    unlock: () => renameSync(join(folder, 'locked'), join(folder, 'unlocked')),
  }
}

test.runIf(process.platform === 'linux')(
  'a locked keyring is asked once and keeps the key of older secrets',
  async () => {
    const keyring = fakeKeyring()
    const keyFile = newKeyFile()
    const start = async (data?: Uint8Array) => {
      const secrets = createSecrets({ keyFile })
      await secrets.prepare(data)
      return secrets
    }
    const old = (await start()).encrypt('from the keyring')
    expect(existsSync(keyFile)).toBe(false)
    const key = keyring.key()

    keyring.lock()
    const before = keyring.timesAsked()
    const locked = await start(old)
    await locked.prepare(old)
    expect([locked.decrypt(old), locked.decrypt(old)]).toEqual([undefined, undefined])
    const recent = locked.encrypt('meanwhile')
    expect([keyring.timesAsked() - before, keyring.key()]).toEqual([1, key])

    keyring.unlock()
    const unlocked = await start(old)
    expect([unlocked.decrypt(old), unlocked.decrypt(recent)]).toEqual(['from the keyring', 'meanwhile'])
  },
)

test('a machine that cannot encrypt says so', () => {
  const secrets = createSecrets({ keyFile: newKeyFile(), isOff: true })
  expect(secrets.isAvailable()).toBe(false)
  expect(() => secrets.encrypt('x')).toThrow('cannot encrypt')
})
