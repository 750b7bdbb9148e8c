/** The ids have the same form as all others, because links recognise by it whether they contain an id or a slug. */
export const samplePostId = (number: number) => `4b657374-6f76-4000-8000-${String(number).padStart(12, '0')}`
