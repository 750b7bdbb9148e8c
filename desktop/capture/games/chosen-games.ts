import { isExcludedExecutable, programKeyOf } from './game-programs.ts'

type ProgramGames = Readonly<Record<string, string>>

/** The games that the player has named for programs. */
export interface ChosenGames {
  chosenFor(program: string): string | undefined
  /** From now on the program's clips show this game. False for launchers and the like, which start many games. */
  remember(program: string, game: string): Promise<boolean>
}

export function createChosenGames(settings: {
  read(): { programGames?: ProgramGames | undefined }
  update(
    change: (now: { programGames?: ProgramGames | undefined }) => { programGames: Record<string, string> },
  ): Promise<void>
}): ChosenGames {
  return {
    chosenFor(program) {
      const games = settings.read().programGames ?? {}
      const key = programKeyOf(program)
      return Object.hasOwn(games, key) ? games[key] : undefined
    },
    async remember(program, game) {
      const key = programKeyOf(program)
      if (!key || !game || isExcludedExecutable(program)) return false
      await settings.update(({ programGames }) => ({ programGames: { ...programGames, [key]: game } }))
      return true
    },
  }
}
