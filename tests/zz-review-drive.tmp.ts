/*
 * Walks through the desktop program's pages as a guest, through a refused and a completed sign-in,
 * and then as a signed-in player, with screenshots on the way. A local server provides the built
 * pages, and the program gets its address through the environment. Everything runs from top to
 * bottom on one page, so a step starts from the address, session and storage that earlier ones
 * left. The results are mostly printed for a person to judge: only errors and waits that run out
 * count as failures.
 */
import { startKestova } from '/work/main/tests/kestova.ts'
import { signIn, answerSignIn } from '/work/main/tests/sign-in.ts'
import { mkdirSync } from 'node:fs'
mkdirSync('/tmp/shots', { recursive: true })
import { preview } from 'vite'
const server = await preview({ configFile: false, root: '/tmp', build: { outDir: '/tmp/review-dist' }, preview: { port: 0, host: '127.0.0.1' }, logLevel: 'error' })
/**
 * Port 0 lets the system choose a free port, so the address is known only once the server listens.
 */
const devAddress = `http://127.0.0.1:${(server.httpServer.address() as { port: number }).port}`
const k = await startKestova({ environment: { KESTOVA_DEV_SERVER: devAddress } })
const { page } = k
/**
 * Filled by the listeners during the whole run, and printed without repetitions at the end.
 */
const errors: string[] = []
page.on('console', (m) => { if (['error', 'warning'].includes(m.type())) errors.push(m.type() + ' ' + m.text()) })
page.on('pageerror', (e) => errors.push('PAGEERROR ' + e.message))
const shot = (name: string) => page.screenshot({ path: `/tmp/shots/${name}.png` })
/**
 * Catches what a step throws, so that the later ones still run. `OK` means only that nothing was
 * thrown: the returned values, printed as JSON, show what really happened.
 */
const step = async (name: string, run: () => Promise<unknown>) => {
  try { const r = await run(); console.log('OK', name, r === undefined ? '' : JSON.stringify(r)) } catch (e) { console.log('FAIL', name, String(e).slice(0, 400)) }
}
/**
 * Also used outside of steps, so it logs its own failure instead of ending the script.
 */
const size = (w: number, h = 900) => page.setViewportSize({ width: w, height: h }).catch((e) => console.log('size', String(e).slice(0, 100)))
await size(1400)
await step('first page', async () => { await page.waitForTimeout(1500); return [page.url(), await page.title(), await page.evaluate(() => document.body.className + ' | ' + document.documentElement.className + ' | ' + document.documentElement.lang)] })
await shot('feed-guest')
await step('head', () => page.evaluate(() => [...document.head.querySelectorAll('meta,link[rel=canonical]')].map((e) => e.outerHTML)))
await step('create playlist as guest', async () => {
  await page.evaluate(() => { history.pushState({}, '', location.href) })
  await page.goto('http://kestova.localhost/playlists/create'); await page.getByRole('dialog').waitFor()
  await page.waitForTimeout(500)
  // Reports which element has the focus while the dialog is open, and the stored intent, which is
  // read again after Escape for comparison.
  return [page.url(), await page.evaluate(() => document.activeElement?.outerHTML.slice(0, 200)), await page.evaluate(() => sessionStorage.getItem('kestova_guest_intent'))]
})
await shot('gate-1400')
// The dialog stays open while the window changes, so these pictures show one and the same dialog
// at a narrow width, first tall and then short.
await size(390, 800); await page.waitForTimeout(400); await shot('gate-390')
await size(390, 560); await page.waitForTimeout(400); await shot('gate-390-short')
await size(1400); await page.waitForTimeout(300)
// Counts the dialogs instead of waiting for their end, so a dialog that stays is reported as 1 and
// doesn't fail the step.
await step('escape dismisses', async () => { await page.keyboard.press('Escape'); await page.waitForTimeout(400); return [await page.getByRole('dialog').count(), await page.evaluate(() => sessionStorage.getItem('kestova_guest_intent'))] })
await step('sign in pending', async () => {
  // Escape was pressed on the earlier dialog, so the page is opened anew to get another.
  await page.goto('http://kestova.localhost/playlists/create'); await page.getByRole('dialog').waitFor()
  await page.getByRole('button', { name: 'Sign up free' }).click(); await page.waitForTimeout(600)
  await shot('gate-pending')
  return (await k.view()).opened.at(-1)
})
await step('refusal', async () => {
  // Takes the state from the address that was opened last, so that the refusal answers the sign-in
  // that is pending. If none was opened, `new URL('')` throws and the step fails.
  const address = (await k.view()).opened.at(-1) ?? ''
  const state = new URL(address).searchParams.get('state')
  await k.startAgain(`kestova-desktop://callback?error=access_denied&state=${state}`)
  await page.getByText('There was an error logging in').waitFor({ timeout: 5000 })
  await shot('gate-error')
  await page.getByRole('button', { name: 'Retry' }).click(); await page.waitForTimeout(400)
  // The number of opened addresses shows whether the retry opened another one.
  return (await k.view()).opened.length
})
await step('reload while in the browser', async () => {
  // The reload comes before the answer, so the sign-in has to complete on a page that has lost
  // everything it kept in memory.
  await page.reload(); await page.waitForTimeout(1000)
  await answerSignIn(k)
  await page.waitForURL('**/playlists/create', { timeout: 8000 })
  return page.url()
})
await page.waitForTimeout(800); await shot('signed-in')
await step('creators opens outside', async () => {
  await page.goto('http://kestova.localhost/creators?x=1'); await page.waitForTimeout(1200)
  // Returns the page's own address beside the last one opened outside, which shows where the link
  // went.
  return [page.url(), (await k.view()).opened.at(-1)]
})
await step('support', async () => { await page.goto('http://kestova.localhost/support'); await page.waitForTimeout(1200); await shot('support'); return page.url() })
await step('dashboard', async () => { await page.goto('http://kestova.localhost/dashboard/account#blocked'); await page.waitForTimeout(1000); return page.url() })
await step('notfound', async () => { await page.goto('http://kestova.localhost/nix/da'); await page.waitForTimeout(1000); await shot('notfound'); return [await page.title(), await page.evaluate(() => document.querySelector('meta[name=robots]')?.getAttribute('content'))] })
await step('confirm', async () => { await page.goto('http://kestova.localhost/confirm-email?token=abc'); await page.waitForTimeout(1500); await shot('confirm'); await size(390, 800); await shot('confirm-390'); await size(1400); return page.url() })
await step('expired access token is renewed once', async () => {
  await page.goto('http://kestova.localhost/feed'); await page.waitForTimeout(1000)
  // The page has loaded by now, so the tokens expire behind its back and the reload has to deal
  // with that.
  await k.control('expire-tokens', {})
  const before = ((await k.control('requests')) as unknown[]).length
  await page.reload(); await page.waitForTimeout(2500)
  const after = (await k.control('requests')) as { route: string; status: number }[]
  // Leaves out the requests from before the reload: with 40 before and 43 after, the last three
  // are printed. A renewal that happens twice would show up twice in this list.
  return [page.url(), after.slice(before).map((r) => r.status + ' ' + r.route)]
})
// Lists only the names of the entries, which keeps their values out of the output.
await step('localStorage', () => page.evaluate(() => Object.keys(localStorage)))
console.log([...new Set(errors)].join('\n'))
console.log('---- host log'); console.log(k.log.slice(-40).join('\n'))
await k.stop()
// The preview server still listens and would keep the process alive.
process.exit(0)
