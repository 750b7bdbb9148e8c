/*
 * Checks how OBS's own files are read and which connection is chosen from them. The first tests
 * write files into a temporary folder and point the environment there, then read them through the
 * real functions. The last table needs no files, as it passes the three sources directly.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { resolveObsConnection } from './obs-credentials.ts'
import { detectObs, readObsWebSocketConfig } from './obs-settings.ts'

afterEach(() => vi.unstubAllEnvs())

/**
 * Both variables are set so that the lookup lands in the temporary folder whichever one the
 * platform uses. Each call moves them to a newly requested folder, which lets one test go through
 * several installations.
 */
function withObsFiles(files: Readonly<Record<string, string>>) {
  const folder = newTempFolder('obs-settings')
  vi.stubEnv('XDG_CONFIG_HOME', folder)
  vi.stubEnv('APPDATA', folder)
  for (const [name, text] of Object.entries(files)) {
    const path = join(folder, 'obs-studio', name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
}

const PLUGIN_FILE = 'plugin_config/obs-websocket/config.json'
const plugin = (config: object) => ({ [PLUGIN_FILE]: JSON.stringify(config) })
/**
 * The port before the section header is a trap: a reader that ignores sections would answer 1
 * where 4455 is expected. Line ends become those of Windows, so a stray carriage return in a value
 * would show as well.
 */
const ini = (lines: string) => ({ 'global.ini': `ServerPort=1\r\n[OBSWebSocket]\r\n${lines.replaceAll('\n', '\r\n')}` })

// Expected values are enabled, port, authentication and password. A port given as the text '4460'
// is accepted, port 0 gives way to 4455, and 'yes' doesn't enable the server. 'b=c' shows that
// only the first equals sign separates. In the last row the JSON breaks off, so the ini file
// decides.
test.each([
  [plugin({ server_enabled: true, server_port: '4460', server_password: 'a' }), [true, 4460, true, 'a']],
  [plugin({ server_enabled: 'yes', server_port: 0, auth_required: false }), [false, 4455, false, null]],
  [ini('ServerEnabled=1\nServerPort=4461\nAuthRequired=\nServerPassword=b=c'), [true, 4461, true, 'b=c']],
  [ini('; ServerEnabled=true\nServerEnabled=yes\nAuthRequired=False'), [false, 4455, false, null]],
  [{ ...ini('ServerEnabled=true'), [PLUGIN_FILE]: '{"server_enabled": ' }, [true, 4455, true, null]],
])('OBS keeps its server in %o', (files, expected) => {
  withObsFiles(files)
  const { enabled, port, authRequired, password } = readObsWebSocketConfig()
  expect([enabled, port, authRequired, password]).toEqual(expected)
})

test('the newer file says first whether OBS records whenever it streams, and no password leaves the host', () => {
  withObsFiles({
    ...plugin({ server_enabled: true, server_password: 'secret' }),
    'user.ini': '[BasicWindow]\nRecordWhenStreaming=true',
    'global.ini': '[BasicWindow]\nRecordWhenStreaming=false',
  })
  const detected = detectObs()
  expect(detected).toMatchObject({ obsInstalled: true, recordWhenStreaming: true, websocket: { passwordKnown: true } })
  // Searching the whole serialized answer finds the password in whatever field it might turn up.
  expect(JSON.stringify(detected)).not.toContain('secret')
  withObsFiles({ 'global.ini': '[General]\nFirstRun=true' })
  // OBS is there but says nothing about recording, which gives false. Null is kept for the case
  // below, where no files exist.
  expect(detectObs().recordWhenStreaming).toBe(false)
  withObsFiles({})
  expect(detectObs()).toMatchObject({ obsInstalled: false, recordWhenStreaming: null, websocket: { found: false } })
})

/**
 * Ports and passwords differ between the sources, so each result shows where its parts came from.
 */
const config = { found: true, enabled: true, port: 4455, authRequired: true, password: 'config' }
const stored = { port: 4460, password: 'stored' }

// The first row mixes sources: the port 4470 is the one asked for, and the password comes from the
// store. The rows with a problem change one field of `config` each, with nothing stored.
test.each([
  [{ port: 4470 }, stored, config, { port: 4470, password: 'stored', remember: true }],
  [{ password: '' }, undefined, config, { port: 4455, password: '', remember: true }],
  [{}, stored, config, { ...stored, remember: false }],
  [{}, undefined, config, { port: 4455, password: 'config', remember: true }],
  [{}, undefined, { ...config, authRequired: false }, { port: 4455, password: null, remember: false }],
  [{}, undefined, { ...config, password: null }, { problem: 'password-required' }],
  [{}, undefined, { ...config, enabled: false }, { problem: 'websocket-disabled' }],
  [{}, undefined, { ...config, found: false }, { problem: 'obs-not-found' }],
])('asked for %o, with %o stored and %o in OBS, it connects by %o', (explicit, credentials, settings, expected) => {
  expect(resolveObsConnection(explicit, credentials, settings)).toEqual(expected)
})
