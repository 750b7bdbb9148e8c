/*
 * Follows one new player from a sign-in that a restart interrupts, through the steps of the
 * profile, to a confirmed email. The steps build on one another: the name typed before the second
 * restart must still be there after it, and the token comes from the mail for the address given on
 * the way. `kestova.page` is read anew until the last restart is over, and is kept in `page` only
 * then.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Kestova, startKestova } from './kestova.ts'
import { answerSignIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => (kestova = await startKestova()))
afterAll(() => kestova?.stop())

test('a new player must create a profile first, even after interruptions, and then confirms the email', async () => {
  const { serviceUrl } = kestova
  const mailbox = async () => (await fetch(`${serviceUrl}/mailbox`)).text()
  await kestova.page.goto('http://kestova.localhost/playlists/create')
  await kestova.page.getByRole('dialog').getByRole('button', { name: 'I have an account' }).click()
  await answerSignIn(kestova, 'new-without-email', kestova.restart)
  const offer = kestova.page.locator('.toast-stack', { hasText: 'Kestova was restarted while you signed in' })
  await offer.getByRole('button', { name: 'Sign in' }).click()
  await answerSignIn(kestova, 'new-without-email')
  await kestova.page.waitForURL('**/create-profile')
  await kestova.page.getByRole('textbox', { name: 'Display name' }).fill('latebus')
  await kestova.restart()
  const { page } = kestova
  await page.goto('http://kestova.localhost/dashboard/account')
  await page.waitForURL('**/create-profile')

  const birthday = page.getByRole('textbox', { name: 'Birthday' })
  expect(await page.getByRole('textbox', { name: 'Display name' }).inputValue()).toBe('latebus')
  // Month, day and year: February 30, which no year has.
  await birthday.pressSequentially('02302000')
  await page.getByText('That date does not exist. Check the month and day.').waitFor()
  await birthday.fill('07141999')
  const next = page.getByRole('button', { name: 'Continue' })
  await next.click()
  await page.getByRole('heading', { name: 'Add a photo and bio' }).waitFor()
  await next.click()
  await page.getByRole('textbox', { name: 'Email for notifications' }).fill('late@bus.example')
  await next.click()
  // Disturbs the request that creates the account. The player must reach the last heading all the
  // same.
  await kestova.control('disturb', { route: 'POST /api/users', cutOff: true })
  await page.getByRole('button', { name: 'Create account' }).click()
  await page.getByRole('heading', { name: "You're all set." }).waitFor()

  await page.goto('http://kestova.localhost/dashboard/account')
  const unconfirmed = page.getByText('Unconfirmed')
  await unconfirmed.waitFor()
  // Cuts the token out of the link in the mail. Without a match it is undefined, and
  // `JSON.stringify` leaves it out of the body.
  const [, token] = /confirm-email\?token=([\w-]+)/.exec(await mailbox()) ?? []
  await fetch(`${serviceUrl}/api/users/email/confirm`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ token }),
  })
  // The confirmation went past the page, which isn't reloaded here, so the label has to vanish by
  // itself.
  await unconfirmed.waitFor({ state: 'detached' })
  expect(await page.getByText('late@bus.example').count()).toBe(1)
})
