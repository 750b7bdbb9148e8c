const side = process.platform === 'win32' ? import('./open-writers.windows.ts') : import('./open-writers.linux.ts')

/**
 * Whether another program still writes a file, as far as the system tells. A recording that is paused does not grow for
 * hours, and yet is not finished.
 */
export const isBeingWritten = async (path: string): Promise<boolean> => (await side).isBeingWritten(path)
