import { join } from 'node:path'

/** Where the programs lie that come with Windows. */
export const system32 = join(process.env['SystemRoot'] ?? process.env['windir'] ?? 'C:\\Windows', 'System32')
