import { HEAD, html } from '../site/html.ts'
import type { Mail } from './records.ts'

const time = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium', timeStyle: 'short' })

const letter = ({ mailId, to, subject, text, link, sentAt }: Mail) => `
      <article class="mail" aria-labelledby="${html(mailId)}">
        <small><span>To ${html(to)}</span><time datetime="${html(sentAt)}">${html(time.format(new Date(sentAt)))}</time></small>
        <h2 id="${html(mailId)}">${html(subject)}</h2>
        ${text ? `<p>${html(text)}</p>` : ''}
        <a class="next" href="${html(link.path)}">${html(link.label)}</a>
      </article>`

const choice = (address: string, chosen: string) =>
  `<option value="${html(address)}"${address === chosen ? ' selected' : ''}>${html(address)}</option>`

/** Everybody's mail, or what came to the chosen address. */
export function mailboxPage(mails: readonly Mail[], chosen: string): string {
  const addresses = [...new Set(mails.map(({ to }) => to))].toSorted()
  const shown = chosen ? mails.filter(({ to }) => to === chosen) : mails
  const filter = `
    <form class="mail-filter">
      <label>Mail to <select name="to"><option value="">everybody</option>${addresses.map((each) => choice(each, chosen)).join('')}</select></label>
      <button class="quiet">Show</button>
    </form>`
  const nothing = `
      <p class="mail none">No mail yet. Ask for a link in Kestova, and it arrives here.</p>`
  return `${HEAD}
<title>Mailbox · Kestova</title>
</head>
<body>
  <main class="mailbox">
    <img class="mark" src="/site/mark.svg" alt="Kestova">
    <h1>Mailbox</h1>
    <p>What Kestova mails to its players on this computer. None of it leaves here.</p>${addresses.length > 1 ? filter : ''}
    <section aria-label="Mail">${shown.length > 0 ? shown.map(letter).join('') : nothing}
    </section>
  </main>
</body>
</html>`
}
