/** Sample posts go by ids of the same form as all others: links tell by it whether they name an id or a slug. */
export const samplePostId = (number: number) => `4b657374-6f76-4000-8000-${String(number).padStart(12, '0')}`
