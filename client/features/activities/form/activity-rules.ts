import { clamp } from '../../../../shared/clamp.ts'
import { isHostAddress, isDiscordInvite, isWebLink } from '../../../core/validators/links.ts'
import type { JoinInstructionType } from '../../../domain/activities/activity.ts'

export const MIN_CAPACITY = 2
export const MAX_CAPACITY = 150
export const MAX_TITLE_LENGTH = 120
export const MAX_DESCRIPTION_LENGTH = 4000
export const MAX_INSTRUCTION_LENGTH = 2000

interface Instruction {
  readonly icon: string
  isValid(value: string): boolean
  /** The key of the error text in the section `pages.activities.create.validation`. */
  readonly problem: string
}

/** The ways to join in, in the order in which hosts see them. */
export const JOIN_INSTRUCTIONS: Readonly<Record<JoinInstructionType, Instruction>> = {
  DISCORD: { icon: 'tabler-brand-discord', isValid: isDiscordInvite, problem: 'discordInvalid' },
  URL: { icon: 'tabler-link', isValid: isWebLink, problem: 'urlInvalid' },
  IP: { icon: 'tabler-server', isValid: isHostAddress, problem: 'ipInvalid' },
  OTHER: { icon: 'tabler-dots', isValid: () => true, problem: 'instructionRequired' },
}
export const JOIN_INSTRUCTION_TYPES = Object.keys(JOIN_INSTRUCTIONS) as readonly JoinInstructionType[]

/** The key of the error text for an invalid way to join; undefined for a valid one. */
export function instructionProblem(type: JoinInstructionType, value: string): string | undefined {
  const text = value.trim()
  if (!text) return 'instructionRequired'
  return JOIN_INSTRUCTIONS[type].isValid(text) ? undefined : JOIN_INSTRUCTIONS[type].problem
}

export function clampCapacity(value: unknown, min = MIN_CAPACITY, max = MAX_CAPACITY): number {
  const members = Math.round(Number(value))
  return Number.isFinite(members) ? clamp(members, min, max) : min
}

/** Turns typed text into a slug. Keeps a hyphen at the end, because another word may follow. */
export const slugWhileTyping = (text: string) =>
  text
    .toLowerCase()
    .replace(/\s/g, '-')
    .replace(/[^a-z\d-]/g, '')
    .replace(/-+/g, '-')

export const trimSlug = (slug: string) => slug.toLowerCase().replace(/^-+|-+$/g, '')
