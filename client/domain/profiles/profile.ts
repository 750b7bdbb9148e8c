/*
 * Passes on the profile types, and holds the pronouns with the keys of their texts.
 */
import type { Pronouns } from '../../../shared/service/profiles.ts'

export type {
  LinkedProfile,
  NowPlaying,
  Profile,
  Pronouns,
  SharedBlockLayout,
  UserTag,
  WidgetLayout,
} from '../../../shared/service/profiles.ts'

/**
 * 'PREFER_NOT_TO_SAY' belongs to this list but has no entry in `PRONOUN_TEXTS`, so `pronounText`
 * gives undefined for it, as it does for null. Other pronouns that are added here need a text
 * there.
 */
export const PRONOUNS: readonly Pronouns[] = [
  'HE_HIM',
  'SHE_HER',
  'THEY_THEM',
  'HE_THEY',
  'SHE_THEY',
  'ANY_PRONOUNS',
  'PREFER_NOT_TO_SAY',
]

const PRONOUN_TEXTS: Readonly<Partial<Record<string, string>>> = {
  HE_HIM: 'common.pronouns.heHim',
  SHE_HER: 'common.pronouns.sheHer',
  THEY_THEM: 'common.pronouns.theyThem',
  HE_THEY: 'common.pronouns.heThey',
  SHE_THEY: 'common.pronouns.sheThey',
  ANY_PRONOUNS: 'common.pronouns.anyPronouns',
}

/** The key of the text; none for players who keep their pronouns to themselves. */
export const pronounText = (pronouns: string | null | undefined) => PRONOUN_TEXTS[pronouns ?? '']
