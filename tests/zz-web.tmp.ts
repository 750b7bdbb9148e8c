/*
 * Walks through the website in Chromium against a local service with a new data folder: public
 * pages first, then a cancelled and a completed sign-in, then tokens that expire. These steps
 * share one page, so their order matters: the later ones need the session that `sign in` leaves.
 * The login page and the French page get contexts of their own. Results and screenshots are for a
 * person to judge, since a step fails only when something throws or a wait runs out.
 */
import { startService } from '/work/main/standins/service/service.ts'
import { chromium } from 'playwright'
import { mkdirSync, mkdtempSync } from 'node:fs'
mkdirSync('/tmp/shots', { recursive: true })
/**
 * The new folder keeps data of earlier runs out, and port 0 takes any free port, so the addresses
 * below are built from `service.url`.
 */
const service = await startService({ port: 0, dataFolder: mkdtempSync('/tmp/rv-'), controls: true, films: false, clientFolder: '/tmp/review-dist' } as never)
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
const context = await browser.newContext({ viewport: { width: 1400, height: 900 } })
const page = await context.newPage()
const errors: string[] = []
page.on('console', (m) => { if (['error', 'warning'].includes(m.type())) errors.push(m.type() + ' ' + m.text()) })
page.on('pageerror', (e) => errors.push('PAGEERROR ' + e.message))
const shot = (name: string) => page.screenshot({ path: `/tmp/shots/web-${name}.png` })
const step = async (name: string, run: () => Promise<unknown>) => {
  // A failed step also leaves a picture of the page. The name is the same each time, so the
  // picture of the last failure remains.
  try { const r = await run(); console.log('OK', name, r === undefined ? '' : JSON.stringify(r)) } catch (e) { console.log('FAIL', name, String(e).slice(0, 400)); await shot('fail') }
}
/**
 * Changes the service's state from outside the browser, so the page doesn't learn of it before its
 * next request.
 */
const control = (path: string, body: object) => fetch(`${service.url}/__test/${path}`, { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) })
const u = service.url
await step('home', async () => { await page.goto(u + '/'); await page.waitForTimeout(1200); await shot('home'); return [page.url(), await page.title()] })
// Sets the wide window again after the narrow picture, because the next step uses the same page.
await step('notfound', async () => { await page.goto(u + '/nix/da'); await page.waitForTimeout(800); await shot('notfound'); await page.setViewportSize({ width: 390, height: 800 }); await page.waitForTimeout(300); await shot('notfound-390'); await page.setViewportSize({ width: 1400, height: 900 }); return [await page.title(), await page.evaluate(() => document.querySelector('meta[name=robots]')?.getAttribute('content'))] })
await step('confirm', async () => { await page.goto(u + '/confirm-email?token=abc'); await page.waitForTimeout(1200); await shot('confirm'); await page.setViewportSize({ width: 390, height: 800 }); await page.waitForTimeout(300); await shot('confirm-390'); await page.setViewportSize({ width: 1400, height: 900 }); return page.url() })
// Nobody is signed in yet, so this address has to lead to the provider within eight seconds. Only
// the start of the long address is printed.
await step('protected page leads to the provider', async () => { await page.goto(u + '/content?tab=clips'); await page.waitForURL('**/identity/authorize**', { timeout: 8000 }); await shot('provider'); return page.url().slice(0, 120) })
// The names of the buttons are read before the click, which may leave the page. The picture shows
// the state after 0.9 seconds, and the address is read 2.2 seconds later, when a further redirect
// can have happened.
await step('cancel', async () => { const names = await page.getByRole('button').allInnerTexts(); await page.getByRole('button', { name: /cancel/i }).click(); await page.waitForTimeout(900); await shot('cancelled'); await page.waitForTimeout(2200); return [names, page.url()] })
await step('sign in', async () => {
  await page.goto(u + '/content?tab=clips'); await page.waitForURL('**/identity/authorize**', { timeout: 8000 })
  // Falls back to the plain text if no button with this name can be clicked. The fallback starts
  // only once the first click has timed out.
  await page.getByRole('button', { name: /mirelle/i }).first().click().catch(async () => { await page.getByText(/mirelle/i).first().click() })
  await page.waitForTimeout(400)
  // Choosing the account may already complete the sign-in, so the second button is pressed only
  // while the provider's page is still open.
  if (page.url().includes('identity')) await page.getByRole('button', { name: /sign in|continue/i }).first().click()
  await page.waitForURL('**/content**', { timeout: 8000 }); await page.waitForTimeout(700); await shot('signed-in')
  return [page.url(), await page.evaluate(() => Object.keys(localStorage))]
})
await step('restart', async () => { await page.reload(); await page.waitForTimeout(1500); return page.url() })
await step('expired token', async () => {
  // Refresh tokens aren't mentioned here, unlike in the next step, so the two show the difference
  // between a session that can be renewed and one that can't.
  await control('expire-tokens', {}); await page.goto(u + '/notifications'); await page.waitForTimeout(2000); await shot('renewed'); return page.url() })
await step('expired for good', async () => {
  await control('expire-tokens', { refreshTokens: true }); await page.goto(u + '/notifications'); await page.waitForTimeout(3500); await shot('ended'); return page.url() })
// A context shares no cookies or storage with the others, so this page is a guest's although the
// main one has signed in.
await step('login page', async () => { const other = await browser.newContext({ viewport: { width: 1400, height: 900 } }); const p = await other.newPage(); await p.goto(u + '/login'); await p.waitForTimeout(900); await p.screenshot({ path: '/tmp/shots/web-login.png' }); await p.setViewportSize({ width: 390, height: 800 }); await p.waitForTimeout(300); await p.screenshot({ path: '/tmp/shots/web-login-390.png' })
  // Blocks the provider's discovery document, so a sign-in can't find its endpoints. The second
  // click tries again after the first failure, and the picture shows the state after both.
  await p.route('**/identity/.well-known/**', (r) => r.abort()); await p.getByRole('button', { name: /log ?in|sign in/i }).click(); await p.waitForTimeout(900); await p.getByRole('button', { name: /log ?in|sign in/i }).click(); await p.waitForTimeout(900);await p.screenshot({ path: '/tmp/shots/web-login-error.png' }); return p.url() })
// The locale sets the language that the browser reports. An unknown address is enough to show
// whether the page's `lang` and its heading follow it.
await step('french', async () => { const other = await browser.newContext({ locale: 'fr-CA', viewport: { width: 1400, height: 900 } }); const p = await other.newPage(); await p.goto(u + '/nix'); await p.waitForTimeout(900); return [await p.evaluate(() => document.documentElement.lang), await p.locator('h1').first().innerText()] })
console.log([...new Set(errors)].join('\n'))
// The browser closes first, so no page is left to call the service while it shuts down.
await browser.close(); await service.close(); process.exit(0)
