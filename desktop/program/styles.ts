import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Family, Handlers } from '../../shared/bridge/define.ts'
import { overlays } from '../../shared/bridge/overlays.ts'
import { stylePacks } from '../../shared/bridge/style-packs.ts'
import { createNews } from '../../shared/news.ts'
import { isOwn } from '../library/library-core.ts'
import type { StylePackStore } from '../style-packs/packs/pack-store.ts'
import type { CameraPart } from './camera.ts'
import type { CaptionsPart } from './captions.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'

export type StylesPart = ReturnType<typeof createStylesPart>

const signedOut = { ok: false, reason: 'not-signed-in' } as const
/** What is answered for clips while nobody is signed in. All else needs no account. */
const signedOutOverlays: Readonly<Partial<Record<keyof typeof overlays, unknown>>> = {
  planStylePack: signedOut,
  applyStylePack: signedOut,
  collect: signedOut,
  composite: signedOut,
  assistantQuote: false,
  assistantAdopt: [],
  assistantCatchUp: [],
}

/** The player's templates, and clips dressed in them. */
export function createStylesPart(
  { runtime, account, tokens, mainWindow, settings, isQuitting }: Host,
  { library, folders, ffmpegPath, service }: LibraryPart,
  { writeLayer, transcriptions }: CaptionsPart,
  { borders }: CameraPart,
) {
  const { userData, documents } = runtime.app.folders
  const folder = join(userData, 'style-packs')
  const styleSaved = createNews()
  const styledRender = createNews<string | undefined>()

  // Templates know thousands of icons, which take a while to read: nobody waits for them at the start.
  const store = once(async (): Promise<StylePackStore> => {
    const { createStylePackStore } = await import('../style-packs/packs/pack-store.ts')
    return createStylePackStore({ folder })
  })
  const packs = once(async () => {
    const { stylePackHandlers } = await import('../style-packs/packs/pack-handlers.ts')
    const options = { dialogs: runtime.dialogs, documentsFolder: documents, onSaved: styleSaved.tell }
    return stylePackHandlers({ store: await store(), ...options })
  })
  const applied = once(async () => {
    const { createOverlays } = await import('../style-packs/apply/create-overlays.ts')
    return createOverlays({
      userData,
      folders,
      service,
      accountKey: tokens.accountKey,
      store: await store(),
      ffmpegPath,
      clips: {
        ...library,
        isOwn,
        whileStyling: (about, work) => library.processing.run('styling', about, work),
        whenReady: ({ filePath }) => library.processing.ended(filePath),
      },
      transcriptions,
      writeCaptions: writeLayer,
      borders,
      facecamLayout: () => settings.get('facecamLayout'),
      announce,
      onStyled: styledRender.tell,
      isQuitting,
    })
  })

  function announce({ clipId, ...notice }: { clipId: string; title: string; body: string }) {
    const window = mainWindow.current
    if (!window || (window.isVisible && window.isFocused)) return false
    async function bringClip() {
      await mainWindow.bringForward()
      runtime.bridge.send(overlays.onAnnounceClicked, clipId)
    }
    runtime.notices.show({ ...notice, onClick: () => void bringClip() })
    return true
  }

  return {
    /** The player kept a template of their own making. */
    onStyleSaved: styleSaved.listen,
    /** A clip was dressed in a template that the player of this account chose. */
    onStyledRender: styledRender.listen,
    handlers: {
      stylePacks: {
        ...lateHandlers(stylePacks, packs, () => (account.hasAccount() ? undefined : signedOut)),
        list: async () => (account.hasAccount() ? (await packs()).list() : { ...signedOut, packs: [] }),
      },
      overlays: lateHandlers(overlays, applied, (name) => (account.hasAccount() ? undefined : signedOutOverlays[name])),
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

/**
 * Handlers for a bridge family whose code is loaded at the first request. What `refuse` answers, if anything, is sent
 * in place of the real answer.
 */
function lateHandlers<F extends Family>(
  family: F,
  load: () => Promise<Handlers<F>>,
  refuse: (name: keyof F) => unknown,
): Handlers<F> {
  const answer =
    (name: string) =>
    async (...given: unknown[]) => {
      const refusal = refuse(name)
      if (refusal !== undefined) return refusal
      const handlers = (await load()) as Readonly<Record<string, (...args: unknown[]) => unknown>>
      return handlers[name]?.(...given)
    }
  const names = Object.keys(family).filter((name) => family[name]?.kind === 'request')
  return Object.fromEntries(names.map((name) => [name, answer(name)])) as Handlers<F>
}
