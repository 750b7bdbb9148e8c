import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { SurveyOption } from '../../core/analytics/sign-up.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { type DayFormat, dayFormatOf, readDay } from '../../core/time/day.ts'
import {
  birthDigitsOnly,
  formatBirthDigits,
  typedBirthDate,
  validateBirthDate,
} from '../../core/validators/birth-date.ts'
import { useDisplayNameCheck } from '../../domain/profiles/display-name-check.ts'
import type { Pronouns } from '../../domain/profiles/profile.ts'
import { getAppI18n } from '../../i18n/index.ts'
import { allConsents, type Consents } from './consent.ts'
import { storedProfile } from './stored-profile.ts'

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

interface Filled {
  readonly fields: Fields
  /** The order of day, month and year. Missing in older drafts, in which the month came first. */
  readonly dayFormat?: DayFormat
  readonly consents: Consents
  readonly survey: Survey | undefined
  readonly step: number
}

export const MAX_BIO_LENGTH = 160
const AUTOFILLED_DAY = /^\d{4}-\d\d-\d\d$/
/** Errors that are only shown after the player has left the field. */
const BIRTH_PROBLEMS = new Set(['invalid', 'future', 'tooOld', 'underage'])

interface Fields {
  displayName: string
  birthday: string
  pronouns: Pronouns | null
  bio: string
  email: string
  referralCode: string
}

/** Converts a birthday that was typed in another order. An incomplete one is discarded. */
const retypedBirthDate = (text: string, from: DayFormat, to: DayFormat) =>
  from === to ? text : typedBirthDate(readDay(birthDigitsOnly(text), from), to)

/** Everything that a new player has filled in. It is kept if the page is closed before the profile is created. */
export function createNewProfile(mode: Mode) {
  const session = useAuthenticationStore()
  const user = session.currentUser
  const stored = storedProfile<Filled>(session.authenticatedAccount?.accountId ?? '')

  const dayFormat = computed(() => dayFormatOf(getAppI18n().global.locale.value))

  const fields = reactive<Fields>({
    displayName: '',
    birthday: typedBirthDate(user?.birthDate, dayFormat.value),
    pronouns: (user?.pronouns ?? null) as Pronouns | null,
    bio: user?.bio ?? session.authenticatedAccount?.authBio ?? '',
    email: '',
    referralCode: '',
    ...stored.content?.fields,
    ...(user && { displayName: user.displayName }),
  })
  if (stored.content) {
    const { fields: filled, dayFormat: earlier = 'MM/DD/YYYY' } = stored.content
    fields.birthday = retypedBirthDate(filled.birthday, earlier, dayFormat.value)
  }
  watch(dayFormat, (now, before) => (fields.birthday = retypedBirthDate(fields.birthday, before, now)))
  const consents = reactive({ ...allConsents(true), ...stored.content?.consents })
  const survey = ref(stored.content?.survey)
  const step = ref(stored.content?.step ?? 1)
  const stopKeeping = watch(
    () => ({
      fields: { ...fields },
      dayFormat: dayFormat.value,
      consents: { ...consents },
      survey: survey.value,
      step: step.value,
    }),
    stored.keep,
  )
  const touched = reactive({ name: false, birthday: false, email: false })

  /** Runs after the field was updated. Otherwise, removed characters would stay visible. */
  watch(
    () => fields.birthday,
    (text) => {
      touched.birthday = true
      fields.birthday = AUTOFILLED_DAY.test(text)
        ? typedBirthDate(text, dayFormat.value)
        : formatBirthDigits(birthDigitsOnly(text), dayFormat.value)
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
  const birth = computed(() => validateBirthDate(birthDigitsOnly(fields.birthday), dayFormat.value))

  const picture = shallowRef<Picture>()
  function releasePicture() {
    if (picture.value) URL.revokeObjectURL(picture.value.url)
    picture.value = undefined
  }
  function showPicture(chosen: Omit<Picture, 'url'>) {
    releasePicture()
    picture.value = { ...chosen, url: URL.createObjectURL(chosen.image) }
  }
  void stored.findPicture().then((found) => found && !picture.value && showPicture(found))

  return reactive({
    mode,
    fields,
    touched,
    name,
    /** Existing players can't change their name here, so an old name that breaks today's rules is accepted. */
    isNameFine: computed(() => mode === 'update' || name.isOk.value),
    birth,
    birthProblem: computed(() => touched.birthday && BIRTH_PROBLEMS.has(birth.value.kind)),
    /** Only players whose sign-in has no address are asked for one. */
    asksForEmail: !session.authenticatedAccount?.email,
    picture,
    /** The chosen picture, or the one that the player already has. */
    face: computed(() => picture.value?.url ?? user?.profilePictureLink),
    setPicture(image: Blob, fileName: string) {
      showPicture({ image, name: fileName })
      void stored.keepPicture(image, fileName)
    },
    removePicture() {
      releasePicture()
      void stored.keepPicture()
    },
    releasePicture,
    consents,
    survey,
    hasReferralCode: false,
    step,
    /** Some of it was filled in during an earlier visit. */
    isResumed: stored.content !== undefined,
    /** Call it after the profile was created. */
    forget() {
      stopKeeping()
      stored.forget()
    },
  })
}
export type NewProfile = ReturnType<typeof createNewProfile>
