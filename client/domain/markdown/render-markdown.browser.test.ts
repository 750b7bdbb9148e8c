/*
 * Runs texts through the real parser and purifier in a browser and compares the HTML that comes
 * out. It covers addresses with spaces, markup that must be dropped, and the stricter cleaning
 * that keeps links alone.
 */
import { expect, test } from 'vitest'
import { cleanLinks, renderMarkdown } from './render-markdown.ts'

const render = (text: string) => renderMarkdown(text).trim()

// An address may hold spaces and brackets, and a quoted end is still its title. Without the
// closing bracket, the text stays as typed.
test.each([
  ['[notes](my notes.txt)', '<a href="my%20notes.txt">notes</a>'],
  ['[notes](my notes (old).txt "Old ones")', '<a href="my%20notes%20(old).txt" title="Old ones">notes</a>'],
  ['![ship](the ship.png)', '<img src="the%20ship.png" alt="ship">'],
  ['[a](b.txt "c d")', '<a href="b.txt" title="c d">a</a>'],
  ['[a](<b c.txt>)', '<a href="b%20c.txt">a</a>'],
  ['[a](b c', '[a](b c'],
])('%s', (text, html) => {
  expect(render(text)).toBe(`<p>${html}</p>`)
})

test('nothing of it can act, cover the page or ask for input', () => {
  const html = render(
    '<p style="color: red; position: fixed">hi</p><script>x()</script><style>*{}</style><form><input></form>' +
      '<img src=x onerror=x()><a href="javascript:x()">go</a><a class="fixed inset-0" id="app" data-tour="x">all</a>' +
      '<svg style="position: fixed"></svg><dialog open>over</dialog>',
  )
  expect(html).toContain('color: red')
  // `<style` has its bracket because the `style` attribute remains, with the colour alone.
  expect(html).not.toMatch(/position|script|<style|form|input|onerror|class|id=|data-|svg|dialog/)
})

test('of news, words and links are left', () => {
  const html =
    '<b onclick="x()">Boats</b> <a href="https://a.test" onclick="x()">sail</a> <a href="javascript:x()">x</a>'
  // The last link loses its address, so its origin is empty and differs from the page's; that is
  // why it gets `target` and `rel` too.
  expect(cleanLinks(html)).toBe(
    'Boats <a href="https://a.test" target="_blank" rel="noopener noreferrer">sail</a> <a target="_blank" rel="noopener noreferrer">x</a>',
  )
})
