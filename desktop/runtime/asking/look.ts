import { escapeMarkup } from '../../../shared/escape-markup.ts'

/** The look of the runtime's own small windows, in the client's tokens. */

const STYLE = /* css */ `
@font-face {
  font-family: 'Wix Madefor Display Variable';
  src: url('/__ask/font.woff2') format('woff2');
  font-weight: 400 800;
}
:root {
  color-scheme: dark;
  --page: #000000; --card: #0a0a0a; --inner: #171717; --raised: #222222; --border: #262626; --line: #404040;
  --text: #f5f5f5; --muted: #a8a8a8; --faint: #8c8c8c; --accent: #2cddb9; --on-accent: #07110f;
  --success: #8be05b; --warning: #ffc247; --danger: #ff6b6b;
}
* { box-sizing: border-box; margin: 0; }
html, body { height: 100%; }
body {
  display: flex; flex-direction: column; gap: 16px; padding: 24px; background: var(--card); color: var(--text);
  border: 1px solid var(--line); font: 13px/20px 'Wix Madefor Display Variable', system-ui, sans-serif;
  app-region: drag; user-select: none; overflow: hidden; -webkit-font-smoothing: antialiased;
}
h1 { font-size: 18px; line-height: 24px; font-weight: 650; letter-spacing: -0.02em; text-wrap: balance; }
p { color: var(--muted); white-space: pre-line; overflow-wrap: anywhere; }
a { color: inherit; text-decoration: none; }
button, a, input, .list { app-region: no-drag; }
button, .button {
  height: 36px; padding: 0 16px; border: 0; border-radius: 8px; background: var(--raised); color: var(--text);
  font: inherit; font-weight: 600; white-space: nowrap; cursor: pointer;
}
button:hover { background: #2c2c2c; }
button.next { background: var(--accent); color: var(--on-accent); }
button.next:hover { background: #56e5c7; }
button.quiet { background: none; color: var(--muted); }
button.quiet:hover { color: var(--text); }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
form.buttons, .buttons { display: flex; justify-content: flex-end; gap: 8px; margin-top: auto; }
.buttons .quiet { margin-right: auto; margin-left: -16px; }
.mark { width: 12px; height: 12px; flex: none; background: var(--accent); }
.mark.warning { background: var(--warning); }
.mark.error { background: var(--danger); }
.row { display: flex; gap: 12px; align-items: center; }
`

/** Escape presses the quiet button. A browser doesn't do that by itself. */
const KEYS = /* js */ `addEventListener('keydown', (event) => {
  if (event.key === 'Escape') document.querySelector('[data-cancel]')?.click()
})`

export const assets: Readonly<Record<string, { type: string; text: string }>> = {
  'look.css': { type: 'text/css; charset=utf-8', text: STYLE },
  'keys.js': { type: 'text/javascript; charset=utf-8', text: KEYS },
}

/** How many letters of usual width take the same room: Japanese and Chinese ones are twice as wide. */
export const widthOf = (text: string) => text.replace(/[\u2E80-\uFF60]/g, 'xx').length

export interface AskingPage {
  title: string
  body: string
  style?: string
}

export const htmlOf = ({ title, body, style = '' }: AskingPage, language: string) => `<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<title>${escapeMarkup(title)}</title>
<link rel="stylesheet" href="/__ask/look.css">
<style>${style}</style>
<script src="/__ask/keys.js"></script>
${body}`
