import { fileURLToPath } from 'node:url'

/** The build from which this process was started: the newest one, or that of its start (`scripts/own-build.mjs`). */
const [own] = /^.*[\\/]dist(?:[\\/]running[\\/]\d+)?(?=[\\/]program[\\/])/.exec(process.argv[1] ?? '') ?? []

/** False for a program that runs from its sources. */
export const isBuilt = own !== undefined
/** Holds the built programs and, in `client`, the built pages. */
export const buildFolder = own ?? fileURLToPath(new URL('../../dist', import.meta.url))
