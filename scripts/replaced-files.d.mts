/**
 * Gives TypeScript callers types for the plain JavaScript of the same name.
 */
export function deleteReplaced(folder: string, begunMs: number): void
