/*
 * Lays out two bits of markup with the real stylesheet and measures them, because wrapping and
 * flex widths only exist where a browser computes the layout.
 */
import { expect, test } from 'vitest'
import './style.css'

const LINE_PX = 20
const boxOf = (selector: string) => document.querySelector(selector)!.getBoundingClientRect()

test('a label in little room keeps its words whole, and a player’s long word widens nothing', () => {
  document.body.innerHTML = `
    <div style="position: relative; width: 3px"><b style="position: absolute">0:02</b></div>
    <div style="display: flex; width: 90px"><p class="player-text">${'W'.repeat(60)}</p></div>`
  expect(boxOf('b').height).toBe(LINE_PX)
  expect(boxOf('p').width).toBe(90)
})
