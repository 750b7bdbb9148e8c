import type { Profile } from '../../../domain/profiles/profile.ts'
import type { WidgetKey } from '../../../domain/profiles/widgets.ts'

/** Thrown when the player must correct something first. The draft's tab, or a box's settings, show where. */
export class InvalidDraft extends Error {
  readonly box: WidgetKey | undefined
  constructor(message?: string, box?: WidgetKey) {
    super(message)
    this.box = box
  }
}

/** One part of a profile while its owner changes it. */
export interface ProfileDraft {
  /** Takes over what is stored, and forgets what was changed. */
  begin(profile: Profile): void
  /** A newer record, of a save or from elsewhere. What was changed here stays; all else is as it is there. */
  follow(profile: Profile): void
  /** How many things differ from what is stored. */
  changeCount(): number
  /** The profile as it will look once this is saved; the very same one when nothing has changed. */
  preview(profile: Profile): Profile
  /** Fails when anything could not be saved. What was saved no longer counts as changed. */
  save(): Promise<unknown>
  discard(): void
  /** What the owner has made of it, without new pictures: text that can be kept. */
  written(): object
  /** Goes on with what was written on top of the same record. */
  resume(written: object): void
}
