const side = process.platform === 'win32' ? import('./open-writers.windows.ts') : import('./open-writers.linux.ts')

/**
 * Whether another program has a file open for writing, as far as the system tells. Watching its size isn't enough: a
 * paused recording may not grow for hours.
 */
export const isBeingWritten = async (path: string): Promise<boolean> => (await side).isBeingWritten(path)
