// First and alone, so that the log tells if the others can't be loaded: a virus scanner may refuse a native package.
import './program/log.ts'

await import('./program/desktop.ts') // starts the browser, which takes longer than to load the rest
await import('./program/start.ts')
