import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { isSampleGame, SAMPLE_GAME } from '../process-details.ts'

/** Windows knows a process by its program's file. So the game runs in a copy of Node that has the game's name. */
export function runAsOwnProgram(): void {
  if (isSampleGame(basename(process.execPath))) return
  const program = join(tmpdir(), `${SAMPLE_GAME}-${process.version}`, `${SAMPLE_GAME}.exe`)
  mkdirSync(dirname(program), { recursive: true })
  if (!existsSync(program)) copyFileSync(process.execPath, program)
  const { status } = spawnSync(program, [...process.execArgv, ...process.argv.slice(1)], { stdio: 'inherit' })
  process.exit(status ?? 1)
}
