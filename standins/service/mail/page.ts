/*
 * Builds the mailbox and the unsubscribe page as HTML strings, without touching the store or the
 * response. Values from mails are escaped where they enter the markup, except for Markdown, which
 * is parsed instead. That exception depends on the headers in routes.ts, which forbid scripts, so
 * these pages must not be sent without them.
 */
import { escapeMarkup } from '../../../shared/escape-markup.ts'
import { parseMarkdown } from '../../../shared/markdown/parse-markdown.ts'
import { HEAD } from '../site/html.ts'
import type { Mail } from './records.ts'

/**
 * Uses the time zone of the computer that runs the service. The exact time stays in the datetime
 * attribute.
 */
const time = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium', timeStyle: 'short' })

/** Markdown needs no sanitising here, because the page can't run scripts. */
const body = ({ text, isMarkdown }: Mail) =>
  isMarkdown ? `<div class="text">${parseMarkdown(text)}</div>` : text && `<p>${escapeMarkup(text)}</p>`

const unsubscribe = ({ unsubscribePath }: Mail) =>
  unsubscribePath ? `<small><a href="${escapeMarkup(unsubscribePath)}">Unsubscribe</a></small>` : ''

/**
 * The id of the mail is also the id of its heading, which gives each article its own accessible
 * name.
 */
const letter = (mail: Mail) => {
  const { mailId, to, subject, link, sentAt } = mail
  return `
      <article class="mail" aria-labelledby="${escapeMarkup(mailId)}">
        <small><span>To ${escapeMarkup(to)}</span><time datetime="${escapeMarkup(sentAt)}">${escapeMarkup(time.format(new Date(sentAt)))}</time></small>
        <h2 id="${escapeMarkup(mailId)}">${escapeMarkup(subject)}</h2>
        ${body(mail)}
        <a class="next" href="${escapeMarkup(link.path)}">${escapeMarkup(link.label)}</a>
        ${unsubscribe(mail)}
      </article>`
}

/**
 * Compares the addresses before they are escaped, because an address with "&" would no longer
 * equal the one from the query.
 */
const choice = (address: string, chosen: string) =>
  `<option value="${escapeMarkup(address)}"${address === chosen ? ' selected' : ''}>${escapeMarkup(address)}</option>`

/** All mails, or those to the chosen address. */
export function mailboxPage(mails: readonly Mail[], chosen: string): string {
  // Taken from all mails and not from the shown ones, so the list still offers the other addresses
  // after one was chosen.
  const addresses = [...new Set(mails.map(({ to }) => to))].toSorted()
  // An address without mail gives an empty list, and the page then shows the same text as an empty
  // mailbox.
  const shown = chosen ? mails.filter(({ to }) => to === chosen) : mails
  // A form without a method or action reloads the same page with "?to=" and the address, which the
  // route reads.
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

/** Asks before it unsubscribes anybody, because mail scanners open links as well. */
export function unsubscribePage(state: 'asks' | 'done' | 'unknown'): string {
  const texts = {
    asks: ['No more of this mail?', 'All other mail keeps coming.'],
    done: ['You won’t get this mail any more', 'In Kestova’s settings you can have it back.'],
    unknown: ['This link no longer works', 'In Kestova’s settings you choose what we mail to you.'],
  }
  // Each state has both texts. The defaults are there for the type, which is a plain array of
  // strings.
  const [title = '', text = ''] = texts[state]
  // Without an action, the form posts to the address that the page was opened at. The token in its
  // query therefore reaches the POST route without a hidden field.
  const form = `
    <form method="post" class="landing"><button class="next">Unsubscribe</button></form>`
  return `${HEAD}
<title>${title} · Kestova</title>
</head>
<body>
  <main>
    <img class="mark" src="/site/mark.svg" alt="Kestova">
    <h1>${title}</h1>
    <p>${text}</p>${state === 'asks' ? form : ''}
  </main>
</body>
</html>`
}
