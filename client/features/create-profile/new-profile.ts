import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { SurveyOption } from '../../core/analytics/sign-up.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import {
  birthDateDigits,
  birthDigitsOnly,
  formatBirthDigits,
  validateBirthDate,
} from '../../core/validators/birth-date.ts'
import { useDisplayNameCheck } from '../../domain/profiles/display-name-check.ts'
import type { Pronouns } from '../../domain/profiles/profile.ts'
import { allConsents } from './consent.ts'

export type Mode = 'create' | 'update'

export interface Survey {
  readonly option: SurveyOption
  readonly otherText?: string | undefined
}
interface Picture {
  readonly image: Blob
  readonly name: string
  readonly url: string
}

export const MAX_BIO_LENGTH = 160
/** Of those, the player need not be told while still typing. */
const BIRTH_PROBLEMS = new Set(['invalid', 'future', 'tooOld', 'underage'])

/** What a new player has filled in so far. */
export function createNewProfile(mode: Mode) {
  const session = useAuthenticationStore()
  const user = session.currentUser

  const fields = reactive({
    displayName: user?.displayName ?? '',
    birthday: formatBirthDigits(birthDateDigits(user?.birthDate)),
    pronouns: (user?.pronouns ?? null) as Pronouns | null,
    bio: user?.bio ?? session.authenticatedAccount?.authBio ?? '',
    email: '',
  })
  const touched = reactive({ name: false, birthday: false, email: false })

  /** Afterwards: a sign that is dropped at once would stay in the field. */
  watch(
    () => fields.birthday,
    (text) => {
      touched.birthday = true
      fields.birthday = formatBirthDigits(birthDigitsOnly(text))
    },
    { flush: 'post' },
  )
  watch(
    () => fields.displayName,
    () => (touched.name = true),
  )

  const name = useDisplayNameCheck(
    computed(() => fields.displayName),
    () => mode === 'update',
  )
  const birth = computed(() => validateBirthDate(birthDigitsOnly(fields.birthday)))

  const picture = shallowRef<Picture>()
  function releasePicture() {
    if (picture.value) URL.revokeObjectURL(picture.value.url)
    picture.value = undefined
  }

  return reactive({
    mode,
    fields,
    touched,
    name,
    /** A name from before today's rules can't be changed here, and keeps nobody out. */
    isNameFine: computed(() => mode === 'update' || name.isOk.value),
    birth,
    birthProblem: computed(() => touched.birthday && BIRTH_PROBLEMS.has(birth.value.kind)),
    /** Only who signed in without one is asked for an address. */
    asksForEmail: !session.authenticatedAccount?.email,
    picture,
    /** The chosen one, or the one that the player has already. */
    face: computed(() => picture.value?.url ?? user?.profilePictureLink),
    setPicture(image: Blob, fileName: string) {
      releasePicture()
      picture.value = { image, name: fileName, url: URL.createObjectURL(image) }
    },
    releasePicture,
    consents: reactive(allConsents(true)),
    survey: ref<Survey>(),
    hasReferralCode: false,
  })
}
export type NewProfile = ReturnType<typeof createNewProfile>
