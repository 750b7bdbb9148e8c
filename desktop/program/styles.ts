import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Family, Handlers } from '../../shared/bridge/define.ts'
import { stylePacks } from '../../shared/bridge/style-packs.ts'
import type { StylePackStore } from '../styles/packs/pack-store.ts'
import type { Host } from './host.ts'

export type StylesPart = ReturnType<typeof createStylesPart>

interface StyleListeners {
  /** The player kept a template of their own making. */
  onStyleSaved(): void
}

const signedOut = { ok: false, reason: 'not-signed-in' } as const

/** The player's templates, and clips dressed in them. */
export function createStylesPart({ runtime, account }: Host, { onStyleSaved }: StyleListeners) {
  const { userData, documents } = runtime.app.folders
  const folder = join(userData, 'style-packs')

  // Templates know thousands of icons, which take a while to read: nobody waits for them at the start.
  const store = once(async (): Promise<StylePackStore> => {
    const { createStylePackStore } = await import('../styles/packs/pack-store.ts')
    return createStylePackStore({ folder })
  })
  const packs = once(async () => {
    const { stylePackHandlers } = await import('../styles/packs/pack-handlers.ts')
    const options = { dialogs: runtime.dialogs, documentsFolder: documents, onSaved: onStyleSaved }
    return stylePackHandlers({ store: await store(), ...options })
  })

  return {
    handlers: {
      stylePacks: {
        ...lateHandlers(stylePacks, packs, () => (account.hasAccount() ? undefined : signedOut)),
        list: async () => (account.hasAccount() ? (await packs()).list() : { ...signedOut, packs: [] }),
      },
    },
    /** Whether there is a template of the player's own. */
    async hasOwnStyle() {
      const names = await readdir(folder).catch(() => [])
      if (!names.some((name) => name.endsWith('.yaml'))) return false
      return (await (await store()).list()).some(({ builtin, community }) => !builtin && !community)
    },
  }
}

function once<T>(make: () => Promise<T>): () => Promise<T> {
  let made: Promise<T> | undefined
  return () => (made ??= make())
}

/** Answers a family whose code is loaded by its first request; `refuse` may answer before that. */
function lateHandlers<F extends Family>(
  family: F,
  load: () => Promise<Handlers<F>>,
  refuse: () => unknown,
): Handlers<F> {
  const answer =
    (name: string) =>
    async (...given: unknown[]) => {
      const refusal = refuse()
      if (refusal) return refusal
      const handlers = (await load()) as Readonly<Record<string, (...args: unknown[]) => unknown>>
      return handlers[name]?.(...given)
    }
  const names = Object.keys(family).filter((name) => family[name]?.kind === 'request')
  return Object.fromEntries(names.map((name) => [name, answer(name)])) as Handlers<F>
}
