/** The nearest value within two limits. Without them it is a share, from 0 to 1. */
export const clamp = (value: number, least = 0, most = 1) => Math.min(most, Math.max(least, value))
