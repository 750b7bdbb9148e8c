/**
 * Orders the onboarding steps, without Discord once it is connected, and finds a step's neighbour
 * or position.
 */
export type OnboardingStep = 'discord' | 'import' | 'source'

export const onboardingSteps = (isDiscordConnected: boolean): readonly OnboardingStep[] =>
  isDiscordConnected ? ['import', 'source'] : ['discord', 'import', 'source']

export const firstStep = (steps: readonly OnboardingStep[]): OnboardingStep => steps[0] ?? 'import'
/**
 * If Discord gets connected during its own step, that step leaves the list and 'import' is shown.
 */
export const keepStep = (steps: readonly OnboardingStep[], step: OnboardingStep) =>
  steps.includes(step) ? step : firstStep(steps)
/** Counted from 1; 0 for a step that isn't in the list. */
export const stepNumber = (steps: readonly OnboardingStep[], step: OnboardingStep) => steps.indexOf(step) + 1
/**
 * Undefined for the first step.
 */
export const previousStep = (steps: readonly OnboardingStep[], step: OnboardingStep): OnboardingStep | undefined =>
  steps[steps.indexOf(step) - 1]
