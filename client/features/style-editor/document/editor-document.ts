import { computed, ref, shallowRef, watch } from 'vue'
import type { PackChange } from '../../../../shared/bridge/style-packs.ts'
import { NEW_PACK_ID, type StylePack } from '../../../../shared/style-packs/pack.ts'
import {
  loadStylePackYaml,
  MAX_STYLE_PACK_BYTES,
  stylePackByteLength,
} from '../../../../shared/style-packs/pack-text.ts'
import { getBridge } from '../../../core/build.ts'
import { copyOf, drawablePack } from './drawable-pack.ts'
import { isSame, mergeEdits } from './merge-edits.ts'
import { packProblems, packReadiness } from './pack-checks.ts'
import { forgetGonePieces, newPackDocument } from './pack-edits.ts'
import { rewriteStylePackYaml, writeStylePackYaml } from './pack-yaml.ts'

export type DocumentStatus = 'loading' | 'ready' | 'not-found' | 'builtin' | 'unreadable'

interface SavedCopy {
  source: string
  pack: StylePack
}

type SaveProblem = 'unavailable' | 'unreadable' | 'invalid-draft' | 'too-large' | 'not-signed-in' | 'write-failed'
export type SaveResult = PackChange | { ok: false; reason: SaveProblem }

const refused = (reason: SaveProblem) => ({ ok: false, reason }) as const

async function readStored(id: string) {
  try {
    return await getBridge()?.stylePacks.get(id)
  } catch (error) {
    console.warn('[stylepacks] could not re-read a pack', error)
    return undefined
  }
}

/** The open template: the draft, and the text that is stored. */
export function useEditorDocument() {
  const status = ref<DocumentStatus>('loading')
  const packId = ref(NEW_PACK_ID)
  const saved = shallowRef<SavedCopy>()
  const draft = ref<StylePack>(newPackDocument(''))
  const saving = ref(false)

  const isNew = computed(() => packId.value === NEW_PACK_ID)
  const dirty = computed(
    () => isNew.value || !isSame(draft.value, saved.value?.pack ?? newPackDocument(draft.value.name)),
  )
  const problems = computed(() => packProblems(draft.value))
  const readiness = computed(() => packReadiness(draft.value))
  const drawable = shallowRef<StylePack>()
  watch(
    () => JSON.stringify(draft.value),
    () => {
      drawable.value = drawablePack(draft.value, drawable.value)
    },
    { immediate: true },
  )

  /** Opens a template, and resets the previews even if it is equal to the last one. */
  function begin(pack: StylePack) {
    draft.value = pack
    drawable.value = drawablePack(pack, undefined)
  }

  async function load(id: string, name = '') {
    packId.value = id
    saved.value = undefined
    if (id === NEW_PACK_ID) {
      begin(newPackDocument(name))
      status.value = 'ready'
      return
    }
    status.value = 'loading'
    const next = await read(id)
    if (packId.value === id) status.value = next
  }

  async function read(id: string): Promise<DocumentStatus> {
    try {
      const answer = await getBridge()?.stylePacks.get(id)
      if (!answer) return 'unreadable'
      if (!answer.ok) return answer.reason === 'not-found' ? 'not-found' : 'unreadable'
      if (answer.builtin) return 'builtin'
      const pack = loadStylePackYaml(answer.source)
      if (packId.value !== id) return 'loading' // the player has opened another one
      saved.value = { source: answer.source, pack }
      begin(copyOf(pack))
      return 'ready'
    } catch (error) {
      console.warn('[stylepacks] could not open a pack for editing', error)
      return 'unreadable'
    }
  }

  function textOfDraft() {
    const pack = copyOf(draft.value)
    return saved.value ? rewriteStylePackYaml(saved.value.source, saved.value.pack, pack) : writeStylePackYaml(pack)
  }

  /**
   * Merges changes that another window or a text editor has made to the stored template. Returns false if it can't be
   * read, for example while it is being written.
   */
  async function takeChangesOfOthers(): Promise<boolean> {
    const stored = await readStored(packId.value)
    if (!stored?.ok) return stored?.reason !== 'invalid'
    const { source } = stored
    if (!saved.value || source === saved.value.source) return true
    const pack = loadStylePackYaml(source)
    const merged = mergeEdits(saved.value.pack, copyOf(draft.value), pack) as StylePack
    forgetGonePieces(merged)
    if (packProblems(merged).size > 0) return true
    saved.value = { source, pack }
    draft.value = merged
    return true
  }

  async function save(): Promise<SaveResult> {
    const packs = getBridge()?.stylePacks
    if (!packs) return refused('unavailable')
    if (problems.value.size > 0) return refused('invalid-draft')

    const wasNew = isNew.value
    saving.value = true
    try {
      if (!wasNew && !(await takeChangesOfOthers())) return refused('unreadable')
      const source = textOfDraft()
      if (stylePackByteLength(source) > MAX_STYLE_PACK_BYTES) return refused('too-large')
      const sent = copyOf(draft.value)
      const result = await (wasNew ? packs.createPackFromSource(source) : packs.save(source))
      if (result.ok) await takeSaved(result.summary.id, source, wasNew, sent)
      return result
    } catch (error) {
      console.warn('[stylepacks] could not save a pack', error)
      return refused('write-failed')
    } finally {
      saving.value = false
    }
  }

  /** Changes made while the template was being saved are still unsaved. */
  async function takeSaved(id: string, source: string, wasNew: boolean, sent: StylePack) {
    // The program has given an id to the new template, and written it into the text.
    const written = wasNew ? await readStored(id) : undefined
    const stored = written?.ok ? written.source : source
    packId.value = id
    saved.value = { source: stored, pack: { ...loadStylePackYaml(stored), id } }
    if (isSame(draft.value, sent)) draft.value = copyOf(saved.value.pack)
    else draft.value.id = id
  }

  return {
    status,
    packId,
    isNew,
    draft,
    dirty,
    problems,
    readiness,
    /** The template that the previews show, even while the draft is invalid. */
    drawable,
    saving,
    canSave: computed(() => !saving.value && dirty.value && readiness.value === 'ready' && problems.value.size === 0),
    savedSource: computed(() => saved.value?.source ?? null),
    load,
    save,
    /**
     * Restores an interrupted draft. `source` is the text from which it was begun; later changes of the stored text are
     * merged on saving.
     */
    resume(interrupted: StylePack, source: string | null) {
      if (source) saved.value = { source, pack: loadStylePackYaml(source) }
      draft.value = interrupted
    },
    discard() {
      draft.value = saved.value ? copyOf(saved.value.pack) : newPackDocument(draft.value.name)
    },
  }
}
