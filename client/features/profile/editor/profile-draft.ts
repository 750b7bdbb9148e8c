import type { Profile } from '../../../domain/profiles/profile.ts'
import type { WidgetKey } from '../../../domain/profiles/widgets.ts'

/**
 * Thrown when the player must correct something before saving. The error is shown in the draft's tab, or in the
 * settings of this box.
 */
export class InvalidDraft extends Error {
  readonly box: WidgetKey | undefined
  constructor(message?: string, box?: WidgetKey) {
    super(message)
    this.box = box
  }
}

/** A part of a profile while it is being edited. */
export interface ProfileDraft {
  /** Starts with the stored values, and discards all changes. */
  begin(profile: Profile): void
  /** Updates everything that wasn't changed here from a newer record. */
  follow(profile: Profile): void
  /** How many things differ from the stored values. */
  changeCount(): number
  /** The profile as it will look after saving. Returns the same object if nothing has changed. */
  preview(profile: Profile): Profile
  /** Rejects if anything couldn't be saved. Everything that was saved no longer counts as changed. */
  save(): Promise<unknown>
  discard(): void
  /** The changes without new pictures, in a form that can be stored. */
  written(): object
  /** Continues with stored changes to the same record. */
  resume(written: object): void
}
