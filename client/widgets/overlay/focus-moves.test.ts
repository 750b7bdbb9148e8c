/*
 * Checks where `keepFocus` puts the focus when a change removes or disables the focused button.
 * Each test builds a small page, focuses a button, runs the change and reads
 * `document.activeElement`, so the focus must be set before the change starts.
 */
import { expect, test } from 'vitest'
import { keepFocus } from './focus-moves.ts'

const accept = () => keepFocus(async () => document.activeElement?.closest('li')?.remove())

test('removing items by keyboard moves the focus to the next one, and at last to a button nearby', async () => {
  document.body.innerHTML = `<section>
    <ul><li><button>Accept</button></li><li id="last"><button>Accept</button></li></ul>
    <button>Refresh</button>
  </section>`
  document.querySelector('button')?.focus()
  await accept()
  expect(document.activeElement?.parentElement?.id).toBe('last')
  // No row is left now, so the search falls back to the enclosing section.
  await accept()
  expect(document.activeElement?.textContent).toBe('Refresh')
})

test('after a press on an icon in a row, the same icon in the next one gets the focus', async () => {
  const rows = ['Okami', 'Hades'].map(
    (name) => `<li>
      <button aria-label="Move ${name}"><svg><path d="M0 0h9" /></svg></button>
      <button aria-label="Remove ${name}"><svg><path d="M0 0l9 9" /></svg></button>
    </li>`,
  )
  document.body.innerHTML = `<ol>${rows.join('')}</ol>`
  // This is "Remove Okami". The buttons have no text, so their icons are compared; without that,
  // "Move Hades" would win as the first in its row.
  document.querySelectorAll('button')[1]?.focus()
  await accept()
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Remove Hades')
})

test('after the filters of an empty list are cleared by keyboard, a button above the list gets the focus', async () => {
  document.body.innerHTML = `<main>
    <a href="/">Home</a><button>Sort</button><button disabled>Select</button>
    <button role="tab" aria-selected="false">Reviews</button>
    <div><button id="clear">Clear filters</button></div>
  </main>`
  document.getElementById('clear')?.focus()
  await keepFocus(async () => document.activeElement?.parentElement?.replaceWith('Clips'))
  // Of the controls before the removed one, the search goes backwards past the unselected tab and
  // the disabled button.
  expect(document.activeElement?.textContent).toBe('Sort')
})

test('a press that disables the buttons around it moves the focus nearby, but not to the one that closes', async () => {
  document.body.innerHTML = `<div role="dialog">
    <main>
      <button>Close</button><button>Play</button>
      <div><button>Reset</button><button id="trim">Trim</button></div>
    </main>
    <button>Delete</button>
  </div>`
  document.getElementById('trim')?.focus()
  await keepFocus(async () => {
    // This leaves nothing enabled in the inner `div`, so the search widens to `main` and takes the
    // last enabled button before "Trim".
    for (const button of document.querySelectorAll<HTMLButtonElement>('main div button')) button.disabled = true
  })
  expect(document.activeElement?.textContent).toBe('Play')
})
