/*
 * Manages two collections: `own`, the sounds in the player's library, and `resolved`, a map from
 * sound keys to the sounds that templates refer to. An upload passes the checks for type, size,
 * count and length before anything is sent, and then goes into `own` only. Failures are logged by
 * `refusalOf`, whose status code decides which result the caller gets. `resolve` requests only
 * what the map lacks, and `remember` puts a sound there without a request.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import type { SoundRef } from '../../../../shared/style-packs/pack.ts'
import { soundKey } from '../../../../shared/style-packs/timing.ts'
import { failureText, httpStatusOf } from '../../../core/service/http.ts'
import { filmLength } from '../../../domain/library/upload/film-length.ts'
import { type ResolvedSound, type StyleSound, styleSoundsApi } from '../../../domain/style-packs/style-assets.ts'
import type { LibraryStatus } from './use-style-images.ts'

const ENDINGS = ['mp3', 'wav', 'ogg', 'oga', 'opus', 'm4a', 'aac', 'mp4', 'flac', 'webm']
/** The file types in the dialog for choosing a file. */
export const SOUND_FILES = ENDINGS.map((ending) => `.${ending}`).join()
export const MAX_SOUNDS = 50
export const MAX_SOUND_NAME = 80
const MAX_SOUND_BYTES = 10 * 2 ** 20
/** Sounds may have 30 seconds, to which encoders add a little silence. */
const MAX_SOUND_SEC = 30.05
const LENGTH_PATIENCE_MS = 4000

export type SoundProblem = 'unsupported' | 'too-large' | 'too-long' | 'limit' | 'not-allowed' | 'failed'
export type SoundUpload = { ok: true; sound: StyleSound } | { ok: false; problem: SoundProblem }

/**
 * Either sign is enough: a file named `HORN.MP3` passes even when the browser gives it no type.
 */
const isSound = ({ name, type }: File) =>
  type.startsWith('audio/') || ENDINGS.some((ending) => name.toLowerCase().endsWith(`.${ending}`))

/** In seconds; undefined if the browser can't read the file. */
async function lengthOfFile(file: File) {
  const address = URL.createObjectURL(file)
  try {
    return await filmLength(address, LENGTH_PATIENCE_MS)
  } finally {
    // The address keeps the file's data alive until it's revoked, so this must happen even if
    // measuring fails.
    URL.revokeObjectURL(address)
  }
}

/** Replaces the file's name, which may contain something private. */
function renamed(file: File, name: string) {
  // `horn.final.mp3` yields `.mp3`, and a name without an ending adds nothing.
  const ending = /\.\w+$/.exec(file.name)?.[0] ?? ''
  return new File([file], name + ending, { type: file.type })
}

function refusalOf(error: unknown, what: string) {
  console.warn(`[stylepacks] could not ${what}`, failureText(error))
  return httpStatusOf(error)
}

/** The player's own sounds, and the others that templates use. */
export function useStyleSounds({ lengthOf = lengthOfFile } = {}) {
  const own = shallowRef<readonly StyleSound[]>([])
  const status = ref<LibraryStatus>('idle')
  const uploading = ref(false)
  /** By the sound's key. */
  const resolved = shallowRef<ReadonlyMap<string, ResolvedSound>>(new Map())
  // A count instead of a flag, because calls of `resolve` can overlap: with two under way, the end
  // of the first leaves 1, and `resolving` stays true.
  const underWay = ref(0)

  async function load() {
    if (status.value === 'loading' || status.value === 'ready') return
    status.value = 'loading'
    try {
      const known = await styleSoundsApi.listOwnSounds()
      const ids = new Set(known.map(({ id }) => id))
      // Sounds uploaded during loading stay in the list even if the answer doesn't contain them
      // yet.
      own.value = [...own.value.filter(({ id }) => !ids.has(id)), ...known]
      status.value = 'ready'
    } catch (error) {
      refusalOf(error, 'load sound effects')
      status.value = 'failed'
    }
  }

  function problemOf(file: File): SoundProblem | undefined {
    if (!isSound(file)) return 'unsupported'
    if (file.size > MAX_SOUND_BYTES) return 'too-large'
    return own.value.length >= MAX_SOUNDS ? 'limit' : undefined
  }

  /** With a `sharedName`, all players can use the sound. */
  async function upload(file: File, sharedName?: string): Promise<SoundUpload> {
    const problem = problemOf(file)
    if (problem) return { ok: false, problem }
    uploading.value = true
    // The `finally` below also runs for the early return when a sound is too long, so `uploading`
    // doesn't stay true.
    try {
      // If the browser can't read the file, the service decides.
      if (((await lengthOf(file)) ?? 0) > MAX_SOUND_SEC) return { ok: false, problem: 'too-long' }
      // Only a shared sound gets a new name; one that isn't shared is sent as the file that the
      // player chose.
      const sound = await (sharedName === undefined
        ? styleSoundsApi.uploadSound(file, false)
        : styleSoundsApi.uploadSound(renamed(file, sharedName), true))
      own.value = [sound, ...own.value]
      return { ok: true, sound }
    } catch (error) {
      return { ok: false, problem: refusalOf(error, 'upload a sound effect') === 403 ? 'not-allowed' : 'failed' }
    } finally {
      uploading.value = false
    }
  }

  async function update(id: string, changes: Partial<Pick<StyleSound, 'name' | 'communityShared'>>) {
    try {
      const sound = await styleSoundsApi.updateSound(id, changes)
      // The service's answer replaces the entry, not `changes`, so the list shows what was really
      // stored. The order stays the same.
      own.value = own.value.map((each) => (each.id === id ? sound : each))
      return 'ok'
    } catch (error) {
      return refusalOf(error, 'update a sound effect') === 403 ? 'not-allowed' : 'failed'
    }
  }

  async function remove(id: string) {
    try {
      await styleSoundsApi.deleteSound(id)
      own.value = own.value.filter((each) => each.id !== id)
      return 'ok'
    } catch (error) {
      return refusalOf(error, 'delete a sound effect') === 409 ? 'in-use' : 'failed'
    }
  }

  // Builds a new map, since a `shallowRef` reacts only to replacement. A sound whose key is
  // already known replaces the earlier one.
  const keep = (sounds: readonly ResolvedSound[]) =>
    (resolved.value = new Map([...resolved.value, ...sounds.map((sound) => [sound.key, sound] as const)]))

  async function resolve(refs: readonly SoundRef[]) {
    // References that failed or weren't found stay out of the map, so the next call that contains
    // them requests them again.
    const unknown = refs.filter((each) => !resolved.value.has(soundKey(each)))
    if (unknown.length === 0) return
    underWay.value++
    try {
      keep(await styleSoundsApi.resolveSounds(unknown))
    } catch (error) {
      refusalOf(error, 'resolve the pack’s sounds')
    }
    // Reached after a failure too, because the `catch` doesn't throw again.
    underWay.value--
  }

  return reactive({
    own,
    status,
    uploading,
    resolved,
    resolving: computed(() => underWay.value > 0),
    load,
    upload,
    update,
    remove,
    resolve,
    remember: (sound: ResolvedSound) => keep([sound]),
  })
}
export type StyleSounds = ReturnType<typeof useStyleSounds>
