import { load } from 'koffi'

/** The names under which SDL2 is found. */
const libraryNames =
  process.platform === 'win32' ? ['SDL2.dll'] : ['libSDL2-2.0.so.0', 'libSDL2.so', 'libSDL2-2.0.0.dylib']

/** Makes a function of SDL2 callable from its C declaration. */
export type Sdl = (declaration: string) => ReturnType<ReturnType<typeof load>['func']>

export function hasSdl(): boolean {
  try {
    return Boolean(loadSdl())
  } catch {
    return false
  }
}

/** Throws when this machine has no SDL2. */
export function loadSdl(): Sdl {
  let problem: unknown
  for (const name of libraryNames)
    try {
      const library = load(name)
      return (declaration) => library.func(declaration)
    } catch (error) {
      problem ??= error
    }
  throw new Error('SDL2 is not installed', { cause: problem })
}
