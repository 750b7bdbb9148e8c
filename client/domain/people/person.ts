export type { Person } from '../../../shared/service/people.ts'

/**
 * Encoded, so that a slash stays part of the name: "a/b" becomes `/profile/a%2Fb`.
 */
export const profilePath = (displayName: string) => `/profile/${encodeURIComponent(displayName)}`
