/*
 * Builds the HTML that the sign-in routes send, as plain strings. signInPage lists the accounts as
 * radio buttons between the two choices for a new player, and errorPage tells why a sign-in
 * stopped. The form names no action, so the browser posts it to the address it was opened with,
 * and the authorize query comes along. Names, details and messages pass through escapeMarkup
 * before they enter the markup.
 */
import { escapeMarkup } from '../../../shared/escape-markup.ts'
import { HEAD } from '../site/html.ts'

interface Choice {
  accountId: string
  name: string
  detail: string
  picture?: string | undefined
}

/** The sign-in page, with the accounts to choose from. */
export function signInPage({ players, chosen }: { players: readonly Choice[]; chosen: string }): string {
  const row = ({ accountId, name, detail, picture }: Choice) => `
      <label class="player">
        <input type="radio" name="account" value="${escapeMarkup(accountId)}"${accountId === chosen ? ' checked autofocus' : ''}>
        ${picture ? `<img class="face" src="${escapeMarkup(picture)}" alt="">` : face(name)}
        <span><b>${escapeMarkup(name)}</b><small>${escapeMarkup(detail)}</small></span>
      </label>`
  // Puts its texts into the markup unescaped, so it may only get fixed ones. The sign-in route
  // compares the posted value with the same two words.
  const newPlayer = (value: string, name: string, detail: string) => `
      <label class="player">
        <input type="radio" name="account" value="${value}"${chosen === value ? ' checked autofocus' : ''}>
        <span class="face plus">+</span>
        <span><b>${name}</b><small>${detail}</small></span>
      </label>`
  const rows = [
    newPlayer('new', 'New player', 'Starts with an empty library'),
    ...players.map(row),
    newPlayer('new-without-email', 'New player without an email', 'As from a sign-in that keeps the address to itself'),
  ]
  return `${HEAD}
<title>Sign in · Kestova</title>
</head>
<body>
  <main>
    <img class="mark" src="/site/mark.svg" alt="Kestova">
    <h1>Who is playing?</h1>
    <p>These players live on your computer only.</p>
    <form method="post">
      <div class="players" role="radiogroup" aria-label="Player">${rows.join('')}
      </div>
      <footer>
        <button name="answer" value="sign-in" class="next">Sign in</button>
        <button name="answer" value="cancel" class="quiet">Cancel</button>
      </footer>
    </form>
    <p class="aside">Kestova’s mail to them arrives in the <a href="/mailbox" target="_blank">mailbox</a>.</p>
  </main>
</body>
</html>`
}

export function errorPage(message: string): string {
  return `${HEAD}
<title>Sign-in stopped · Kestova</title>
</head>
<body>
  <main>
    <img class="mark" src="/site/mark.svg" alt="Kestova">
    <h1>This sign-in can’t go on</h1>
    <p>${escapeMarkup(message)}. Go back to Kestova and start again.</p>
  </main>
</body>
</html>`
}

/** A symmetric face of squares, made from the name, for players without a picture. */
function face(name: string): string {
  // Math.imul keeps the sum within 32 bits, and the same name gives the same face: "A" gives 5381
  // * 33 ^ 65 = 177636, so hue 156.
  const seed = [...name].reduce((sum, letter) => Math.imul(sum, 33) ^ (letter.codePointAt(0) ?? 0), 5381)
  const cells: string[] = []
  for (let y = 0; y < 6; y++) {
    for (let x = 0; x < 3; x++) {
      // Three of five remainders turn a cell on. Each is drawn twice, in columns x + 1 and 6 - x,
      // which mirrors the left half and leaves a margin of one cell.
      const isOn = (Math.abs(Math.imul(seed, 7 + x * 13 + y * 31)) >> 7) % 5 < 3
      if (isOn) cells.push(`M${x + 1} ${y + 1}h1v1h-1zM${6 - x} ${y + 1}h1v1h-1z`)
    }
  }
  const hue = Math.abs(seed) % 360
  return `<svg class="face" viewBox="0 0 8 8" shape-rendering="crispEdges" aria-hidden="true"><path d="M0 0h8v8H0z" fill="hsl(${hue} 60% 20%)"/><path d="${cells.join('')}" fill="hsl(${hue} 85% 68%)"/></svg>`
}
