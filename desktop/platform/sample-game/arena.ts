import type { Box } from './game-window.ts'
import type { MatchBeat } from './sample-match.ts'

const WIDTH = 960
const HEIGHT = 540
const CELL = 7
const FLASH_MS = 700
const TARGETS = 7

const colors = { floor: 0x0a0a0a, grid: 0x171717, target: 0xb06bff, aim: 0xf5f5f5, hit: 0xffc247, hurt: 0xff6b6b }

/** The player's figure, a cell a letter: dark, body, face and eyes. */
const figure = ['.dddddd.', 'dbbbbbbd', 'dbffffbd', 'dbfefebd', 'dbffffbd', 'dbbbbbbd', 'dbbddbbd', '.dd..dd.']
const figureColors: Readonly<Record<string, number>> = { d: 0x0e7765, b: 0x2cddb9, f: 0x0b0b0f, e: 0xcbf9ec }

/** Where a target is; each has a way of its own. */
const target = (index: number, atMs: number) => ({
  x: WIDTH / 2 + (WIDTH / 2 - 80) * Math.sin(atMs / 1900 + index * 2.1),
  y: HEIGHT / 2 + (HEIGHT / 2 - 90) * Math.cos(atMs / 1300 + index * 1.3),
})

/** Draws the match: the figure chases targets, and each event of the match shows at its time. */
export function createArena(beats: readonly MatchBeat[]) {
  let shown = 0
  let kills = 0
  let last: MatchBeat | undefined

  function* boxes(atMs: number): Generator<Box> {
    yield { x: 0, y: 0, width: WIDTH, height: HEIGHT, color: colors.floor }
    const drift = (atMs / 30) % 60
    for (let x = -drift; x < WIDTH; x += 60) yield { x, y: 0, width: 1, height: HEIGHT, color: colors.grid }
    for (let y = drift - 60; y < HEIGHT; y += 60) yield { x: 0, y, width: WIDTH, height: 1, color: colors.grid }

    const sinceLast = last ? atMs - last.atMs : Infinity
    for (let index = 0; index < TARGETS; index += 1) {
      const { x, y } = target(index, atMs)
      const chased = index === kills % TARGETS
      yield { x: x - 14, y: y - 14, width: 28, height: 28, color: chased ? colors.aim : colors.target }
      yield { x: x - 11, y: y - 11, width: 22, height: 22, color: chased ? colors.target : colors.floor }
    }

    const aim = target(kills % TARGETS, atMs - 350)
    for (const [row, cells] of figure.entries())
      for (const [column, cell] of [...cells].entries()) {
        const color = figureColors[cell]
        if (color !== undefined)
          yield { x: aim.x + (column - 4) * CELL, y: aim.y + (row - 4) * CELL, width: CELL, height: CELL, color }
      }

    if (last && sinceLast < FLASH_MS) {
      const spread = 40 + sinceLast / 3
      const color = last.what === 'death' ? colors.hurt : colors.hit
      // A hit target bursts where it was; the figure is already after the next one.
      const burst = last.what === 'kill' ? target((kills - 1) % TARGETS, last.atMs) : aim
      for (const [x, y] of [
        [-1, -1],
        [1, -1],
        [-1, 1],
        [1, 1],
        [0, -1.4],
        [0, 1.4],
        [-1.4, 0],
        [1.4, 0],
      ] as const)
        yield { x: burst.x + x * spread - 6, y: burst.y + y * spread - 6, width: 12, height: 12, color }
    }
    for (let index = 0; index < kills; index += 1)
      yield { x: 24 + index * 22, y: 24, width: 14, height: 14, color: colors.hit }
  }

  return {
    boxes,
    /** The events that have happened since the last call. */
    advance(atMs: number): readonly MatchBeat[] {
      const due = beats.slice(shown).filter((beat) => beat.atMs <= atMs)
      shown += due.length
      for (const beat of due) {
        if (beat.what === 'kill') kills += 1
        if (beat.what === 'round') kills = 0
        last = beat
      }
      return due
    },
  }
}
