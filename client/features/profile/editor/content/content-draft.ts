/*
 * Keeps the last known record of a profile next to editable copies of its texts, tag, favorite
 * game and pictures, and derives the unsaved changes by comparing the two. `begin` has to come
 * first, because without a record there is nothing to compare with or save. Saving checks the
 * input, then sends each changed part in a request of its own and merges what was stored into the
 * record, so that part stops counting as changed. `follow` swaps the record for a newer one under
 * the edits, and `preview` lays the edits over a record for display.
 */
import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef } from 'vue'
import { httpStatusOf } from '../../../../core/service/http.ts'
import { useUsersApi } from '../../../../core/session/users-api.ts'
import { type DisplayNameCheck, isOfficialTag, validateDisplayName } from '../../../../../shared/display-name.ts'
import type { Game } from '../../../../domain/games/game.ts'
import { type Profile, PRONOUNS, type Pronouns, type UserTag } from '../../../../domain/profiles/profile.ts'
import { type ProfilePicture, useProfilesApi } from '../../../../domain/profiles/profiles-api.ts'
import { DEFAULT_TAG_COLOR, isTagColor, type TagColor } from '../../../../domain/profiles/tag/tag-colors.ts'
import { InvalidDraft } from '../profile-draft.ts'

export const MAX_BIO_LENGTH = 300
export const MAX_TAG_LENGTH = 8

/** A picture that isn't saved yet: a new one, with a temporary address to show it, or "remove". */
export type StagedPicture = { readonly file: Blob; readonly fileName: string; readonly url: string } | 'remove'

/**
 * The names must match those in `Profile`, because changed fields are sent and merged into the
 * record as they are.
 */
interface Fields {
  displayName: string
  bio: string
  pronouns: Pronouns | null
  showPronounsOnShared: boolean
  showBadgesOnShared: boolean
}

interface Tag {
  enabled: boolean
  label: string
  colorKey: TagColor
  iconKey: string
}

/**
 * A key is only present if there is an error. `save` counts the keys, so even one set to
 * `undefined` would block it.
 */
export interface ContentErrors {
  displayName?: DisplayNameCheck['kind']
  bio?: 'tooLong'
  tag?: 'label' | 'reserved'
}

const DEFAULT_TAG_ICON = 'sword'

/**
 * The saved side of a comparison also comes through here, so a default that is filled in doesn't
 * count as a change.
 */
const fieldsOf = (profile: Profile): Fields => ({
  displayName: profile.displayName,
  bio: profile.bio ?? '',
  pronouns: PRONOUNS.find((each) => each === profile.pronouns) ?? null,
  showPronounsOnShared: profile.showPronounsOnShared ?? false,
  showBadgesOnShared: profile.showBadgesOnShared ?? true,
})

const tagOf = ({ userTag }: Profile): Tag => ({
  enabled: Boolean(userTag),
  label: userTag?.label ?? '',
  colorKey: isTagColor(userTag?.colorKey) ? userTag.colorKey : DEFAULT_TAG_COLOR,
  iconKey: userTag?.iconKey ?? DEFAULT_TAG_ICON,
})

const trimmed = (fields: Fields): Fields => ({ ...fields, displayName: fields.displayName.trim() })
/**
 * The draft has no field for the font, so the one from `kept` is carried over. Otherwise a new
 * label would reset it.
 */
const toUserTag = ({ label, colorKey, iconKey }: Tag, kept: UserTag | null | undefined) => ({
  label: label.trim(),
  colorKey,
  iconKey,
  fontKey: kept?.fontKey ?? null,
})

/**
 * The profile field that each picture slot replaces in the preview.
 */
const PICTURES = { 'profile-picture': 'profilePictureLink', banner: 'bannerImageLink' } as const

/** Name, pictures and texts of a profile while they are being edited. */
export const useContentDraft = defineStore('profile-content-draft', () => {
  const profile = shallowRef<Profile>()
  const fields = reactive<Fields>(fieldsOf({ userId: '', displayName: '' }))
  const tag = reactive<Tag>(tagOf({ userId: '', displayName: '' }))
  const game = shallowRef<Game | null>(null)
  const pictures = reactive<Partial<Record<ProfilePicture, StagedPicture>>>({})
  const errors = ref<ContentErrors>({})

  const savedGame = () => profile.value?.favoriteGame?.externalGame ?? null
  // Compares ids, because the same game may be a different object. Without a game on either side,
  // both are `undefined` and nothing has changed.
  const isGameChanged = computed(() => game.value?.externalGameId !== savedGame()?.externalGameId)
  const isTagChanged = computed(() => {
    const saved = profile.value && tagOf(profile.value)
    // Without a record nothing counts as changed; with one, switching the tag on or off always
    // does.
    if (!saved || saved.enabled !== tag.enabled) return saved !== undefined
    const isSame = saved.label === tag.label.trim() && saved.colorKey === tag.colorKey && saved.iconKey === tag.iconKey
    // While the tag is off on both sides, a label left in the form doesn't count.
    return tag.enabled && !isSame
  })
  const changedFields = computed((): Partial<Fields> => {
    if (!profile.value) return {}
    const saved = fieldsOf(profile.value)
    // Each field is a plain value, so `!==` is enough. With `Ada` saved, ` Ada ` is no change, but
    // a space added to the bio is one.
    const changed = Object.entries(trimmed(fields)).filter(([name, value]) => saved[name as keyof Fields] !== value)
    return Object.fromEntries(changed)
  })
  const changes = computed(
    () =>
      Object.keys(changedFields.value).length +
      Object.keys(pictures).length +
      Number(isGameChanged.value) +
      Number(isTagChanged.value),
  )

  function unstage(slot: ProfilePicture) {
    const staged = pictures[slot]
    // An object URL keeps its file in memory until it is revoked, so staged pictures have to be
    // removed through here.
    if (staged && staged !== 'remove') URL.revokeObjectURL(staged.url)
    delete pictures[slot]
  }

  function discard() {
    if (!profile.value) return
    // Assigns into the existing objects, because the store has handed them out and replacing them
    // would cut that link.
    Object.assign(fields, fieldsOf(profile.value))
    Object.assign(tag, tagOf(profile.value))
    game.value = savedGame()
    unstage('profile-picture')
    unstage('banner')
    errors.value = {}
  }

  function findTagError(label: string): ContentErrors['tag'] {
    if (label === '' || label.length > MAX_TAG_LENGTH) return 'label'
    // A label that is already saved may stay even if it is reserved, so its color or icon can
    // still be changed. Staff may use reserved labels.
    const isNew = label !== profile.value?.userTag?.label
    return isNew && !profile.value?.staff && isOfficialTag(label) ? 'reserved' : undefined
  }

  // Only looks at changed parts, so an old value that breaks today's rules doesn't prevent saving
  // the others.
  function findErrors(): ContentErrors {
    const name = validateDisplayName(fields.displayName).kind
    const tagError = isTagChanged.value && tag.enabled ? findTagError(tag.label.trim()) : undefined
    return {
      ...('displayName' in changedFields.value && name !== 'ok' && { displayName: name }),
      ...('bio' in changedFields.value && fields.bio.length > MAX_BIO_LENGTH && { bio: 'tooLong' }),
      ...(tagError && { tag: tagError }),
    }
  }

  /** Updates the stored values after each answer, so that the next save only sends the rest. */
  const stored = (changed: Partial<Profile>) => {
    // Needs a new object, because a shallow ref doesn't notice changes inside the old one.
    if (profile.value) profile.value = { ...profile.value, ...changed }
  }

  function stepsFor(userId: string): readonly (() => Promise<unknown>)[] {
    const api = useProfilesApi()
    async function saveFields() {
      // Taken before the request, so that only what was sent is marked as stored. Anything typed
      // meanwhile still counts as a change.
      const sent = changedFields.value
      if (Object.keys(sent).length === 0) return
      try {
        await useUsersApi().updateUser(userId, sent)
        stored(sent)
      } catch (error) {
        if (httpStatusOf(error) === 409) errors.value = { ...errors.value, displayName: 'taken' }
        throw error
      }
    }
    async function saveGame() {
      if (!isGameChanged.value) return
      const chosen = game.value
      await (chosen ? api.setFavoriteGame(userId, chosen.externalGameId) : api.clearFavoriteGame(userId))
      stored({ favoriteGame: chosen && { externalGame: chosen } })
    }
    async function savePicture(slot: ProfilePicture) {
      const staged = pictures[slot]
      if (!staged) return
      if (staged === 'remove') await api.removePicture(userId, slot)
      else await api.uploadPicture(userId, slot, staged.file, staged.fileName)
      // If another picture was staged during the upload, it stays for the next save.
      if (pictures[slot] === staged) unstage(slot)
    }
    async function saveTag() {
      if (!isTagChanged.value) return
      const next = tag.enabled ? toUserTag(tag, profile.value?.userTag) : null
      try {
        await (next ? api.setTag(userId, next) : api.removeTag(userId))
      } catch (error) {
        // The service also refuses words that only look like reserved ones.
        if (next && httpStatusOf(error) === 400) errors.value = { ...errors.value, tag: 'reserved' }
        throw error
      }
      stored({ userTag: next })
    }
    return [saveFields, saveGame, () => savePicture('profile-picture'), () => savePicture('banner'), saveTag]
  }

  return {
    fields,
    tag,
    game,
    pictures,
    errors,
    begin(next: Profile) {
      profile.value = next
      discard()
    },
    discard,
    follow(newer: Profile) {
      if (!profile.value) return
      // Must be read before the record is replaced, because these values are computed by comparing
      // with it. The untrimmed text is kept, so a space that was just typed doesn't vanish.
      const changed = Object.keys(changedFields.value).map((name) => [name, fields[name as keyof Fields]])
      const [keepsTag, keepsGame] = [isTagChanged.value, isGameChanged.value]
      profile.value = newer
      Object.assign(fields, fieldsOf(newer), Object.fromEntries(changed))
      // The tag is kept or replaced as a whole: with a changed color, a newer label is not taken
      // over.
      if (!keepsTag) Object.assign(tag, tagOf(newer))
      if (!keepsGame) game.value = savedGame()
    },
    changeCount: () => changes.value,
    stage(slot: ProfilePicture, file: Blob, fileName: string) {
      // Releases the address of the picture that was staged before.
      unstage(slot)
      pictures[slot] = { file, fileName, url: URL.createObjectURL(file) }
    },
    stageRemoval(slot: ProfilePicture) {
      unstage(slot)
      pictures[slot] = 'remove'
    },
    unstage,
    preview(shown: Profile): Profile {
      if (changes.value === 0) return shown
      const shownPictures = Object.entries(pictures).map(([slot, staged]) => [
        PICTURES[slot as ProfilePicture],
        staged === 'remove' ? null : staged.url,
      ])
      // Later entries win, so the staged parts replace those of the shown record. A blank name
      // falls back to the shown one.
      return {
        ...shown,
        ...trimmed(fields),
        displayName: fields.displayName.trim() || shown.displayName,
        ...(isTagChanged.value && { userTag: tag.enabled ? toUserTag(tag, shown.userTag) : null }),
        ...(isGameChanged.value && { favoriteGame: game.value && { externalGame: game.value } }),
        ...Object.fromEntries(shownPictures),
      }
    },
    // Copies, so later edits don't alter them. Staged pictures are not included.
    written: () => ({ fields: { ...fields }, tag: { ...tag }, game: game.value }),
    resume(written: { readonly fields: Fields; readonly tag: Tag; readonly game: Game | null }) {
      Object.assign(fields, written.fields)
      Object.assign(tag, written.tag)
      game.value = written.game
    },
    /** Saves all parts, even after one has failed. */
    async save() {
      const userId = profile.value?.userId
      if (!userId) return
      // Replaces the errors of the last save, such as `taken`. The steps below only add to them.
      errors.value = findErrors()
      if (Object.keys(errors.value).length > 0) throw new InvalidDraft('invalid profile content')
      const failures: unknown[] = []
      // One at a time, since each step merges its result into the same record. Catching here lets
      // the next step run.
      for (const step of stepsFor(userId)) await step().catch((error: unknown) => failures.push(error))
      // An error that can be corrected in the form takes precedence over other failures, of which
      // only the first is thrown.
      if (Object.keys(errors.value).length > 0) throw new InvalidDraft('refused name or tag')
      if (failures.length > 0) throw failures[0]
    },
  }
})
