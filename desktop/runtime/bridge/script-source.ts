import type { Family } from '../../../shared/bridge/define.ts'
import { type BridgeObjectName, bridgeObjects, captureFamilies } from '../../../shared/bridge/index.ts'
import { settings } from '../../../shared/bridge/settings.ts'
import { pageScript, type ScriptMember, type ScriptSetup } from './page-script.ts'

export interface ScriptOptions {
  binding: string
  origins: readonly string[]
  object: BridgeObjectName | undefined
  /** What the main window's object tells of this machine and build. */
  constants: Readonly<Record<string, unknown>>
  hasDesktopCapture: boolean
  developerTools: boolean
  hasOwnEdges: boolean
}

/** Arguments that the page may leave out while the host's handlers expect a text. */
const EMPTY_WHEN_MISSING = new Set([settings.setFacecamDevice.channel])

/** The parts of a page's object: its own members under '', and its families. */
function partsOf(object: BridgeObjectName, hasDesktopCapture: boolean): [name: string, family: Family][] {
  const { members, families } = bridgeObjects[object]
  const absent: readonly string[] = hasDesktopCapture ? [] : captureFamilies
  return [['', members], ...Object.entries<Family>(families).filter(([name]) => !absent.includes(name))]
}

function describe(parts: readonly [string, Family][]) {
  const members: ScriptMember[] = []
  const local: string[] = []
  for (const [family, own] of parts) {
    for (const [name, member] of Object.entries(own)) {
      if (member.kind === 'local') {
        local.push(`${name}: ${member.run.toString()}`)
        continue
      }
      const { kind, channel } = member
      const { fields, count = fields?.length ?? 1 } = member.kind === 'request' ? member : {}
      const missing = EMPTY_WHEN_MISSING.has(channel) ? '' : undefined
      members.push({ name, family, channel, kind, fields, count, missing })
    }
  }
  return { members, local: `{ ${local.join(', ')} }` }
}

export function createScriptSource({ object, hasDesktopCapture, constants, ...rest }: ScriptOptions): string {
  const { members, local } = describe(object ? partsOf(object, hasDesktopCapture) : [])
  const own = object === 'electronAPI' ? constants : {}
  const setup: ScriptSetup = { ...rest, object, members, constants: own }
  // Compilers that keep function names wrap them in a call of `__name`.
  return `{ const __name = (it) => it; (${pageScript.toString()})(${JSON.stringify(setup)}, ${local}) }`
}
