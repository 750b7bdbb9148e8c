/*
 * Reads from disk how the websocket server of OBS is set up, and whether OBS and Streamlabs have a
 * folder on this machine. The server's own JSON file is asked first, then a section of global.ini,
 * and when neither answers, fixed defaults go out with `found` false. Nothing is kept between
 * calls, so each one sees the files as they are then. Files that cannot be read or parsed count as
 * absent and throw nothing.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import type { ObsDetection } from '../../../shared/bridge/obs.ts'
import { dataFolder } from '../../runtime/folders.ts'

/** What OBS's own settings say of its websocket server. They are only read, never written. */
export interface ObsWebSocketConfig {
  found: boolean
  enabled: boolean
  port: number
  authRequired: boolean
  password: string | null
}

const DEFAULT_PORT = 4455
export const obsPort = z.int().min(1).max(65_535)
/**
 * Ini values arrive as text, so "4455" becomes 4455 here. An empty text becomes 0 and fails the
 * minimum of 1, and a missing value fails too; both callers then fall back to the default port.
 */
const validObsPort = z.preprocess((value) => (typeof value === 'string' ? Number(value) : value), obsPort)

/**
 * Each field falls back by itself, so a bad port does not cost the password. Without a readable
 * value the server counts as off and a password as required. Only JSON that is not an object fails
 * as a whole.
 */
const pluginConfig = z.object({
  server_enabled: z.boolean().catch(false),
  server_port: validObsPort.catch(DEFAULT_PORT),
  auth_required: z.boolean().catch(true),
  server_password: z.string().catch(''),
})

const obsFolder = () => join(dataFolder(), 'obs-studio')

function readObsFile(...path: string[]): string | undefined {
  try {
    return readFileSync(join(obsFolder(), ...path), 'utf8')
  } catch {
    return undefined // OBS writes some of these files only when they are needed
  }
}

type IniSection = ReadonlyMap<string, string>

/**
 * Entries before the first header land in a map that is never stored, so they are dropped. A
 * header that comes twice goes on with the same section, where a later value replaces an earlier
 * one.
 */
function parseIni(text: string): ReadonlyMap<string, IniSection> {
  const sections = new Map<string, Map<string, string>>()
  let section = new Map<string, string>()
  for (const line of text.split('\n').map((each) => each.trim())) {
    const name = /^\[(.*)\]$/.exec(line)?.[1]
    const equals = line.indexOf('=')
    if (name !== undefined) {
      section = sections.get(name) ?? new Map()
      sections.set(name, section)
    } else if (!/^[;#]/.test(line) && equals > 0) {
      // Cut at the first equals sign only, so a value such as "a=b" stays whole.
      section.set(line.slice(0, equals).trim(), line.slice(equals + 1).trim())
    }
  }
  return sections
}

/**
 * Undefined stays apart from false so that callers can choose: a missing ServerEnabled means off,
 * a missing AuthRequired means on.
 */
function parseIniBool(value: string | undefined): boolean | undefined {
  if (/^(?:true|1)$/i.test(value ?? '')) return true
  return /^(?:false|0)$/i.test(value ?? '') ? false : undefined
}

function readPluginConfig(): ObsWebSocketConfig | undefined {
  const text = readObsFile('plugin_config', 'obs-websocket', 'config.json')
  if (text === undefined) return undefined
  try {
    const config = pluginConfig.parse(JSON.parse(text))
    return {
      found: true,
      enabled: config.server_enabled,
      port: config.server_port,
      authRequired: config.auth_required,
      password: config.server_password || null,
    }
  } catch {
    return undefined // then its older file counts
  }
}

function readGlobalIni(): ObsWebSocketConfig | undefined {
  const section = parseIni(readObsFile('global.ini') ?? '').get('OBSWebSocket')
  return (
    section && {
      found: true,
      enabled: parseIniBool(section.get('ServerEnabled')) === true,
      port: validObsPort.catch(DEFAULT_PORT).parse(section.get('ServerPort')),
      authRequired: parseIniBool(section.get('AuthRequired')) !== false,
      password: section.get('ServerPassword') || null,
    }
  )
}

/** Newer versions of OBS keep these settings in a file of the server's own. */
export const readObsWebSocketConfig = (): ObsWebSocketConfig =>
  readPluginConfig() ??
  readGlobalIni() ?? { found: false, enabled: false, port: DEFAULT_PORT, authRequired: true, password: null }

/** OBS writes it down only once it has been switched on. Null when OBS keeps no settings here. */
function readRecordWhenStreaming() {
  // A file that cannot be read drops out here, but an empty one stays and leads to false, not
  // null. The order matters below: the first file with a readable value wins, so global.ini counts
  // only where user.ini is silent.
  const texts = ['user.ini', 'global.ini'].flatMap((file) => readObsFile(file) ?? [])
  if (texts.length === 0) return null
  const written = texts.map((text) => parseIniBool(parseIni(text).get('BasicWindow')?.get('RecordWhenStreaming')))
  return written.find((value) => value !== undefined) ?? false
}

export function detectObs(): Omit<ObsDetection, 'credentialsStored'> {
  // The password is taken out before the rest is spread, so the result only says whether there is
  // one.
  const { password, ...websocket } = readObsWebSocketConfig()
  return {
    obsInstalled: existsSync(obsFolder()),
    streamlabsInstalled: existsSync(join(dataFolder(), 'slobs-client')),
    websocket: { ...websocket, passwordKnown: password !== null },
    recordWhenStreaming: readRecordWhenStreaming(),
  }
}
