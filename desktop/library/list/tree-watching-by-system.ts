/** Whether the system watches a folder with all that lies below it, rather than one folder at a time. */
export const watchesTrees = process.platform === 'win32' || process.platform === 'darwin'
