import { authorize } from '../standins/service/sign-in-as.ts'
import type { Kestova } from './kestova.ts'

/** Answers the sign-in page in the player's stead and hands the program the link with which the browser returns. */
export async function answerSignIn(kestova: Kestova, account = 'email|player-mirelle') {
  const address = await kestova.seen(({ opened }) => opened.findLast((each) => each.includes('/identity/authorize')))
  const wish = Object.fromEntries(new URL(address).searchParams)
  const { location } = await authorize(kestova.serviceUrl, { account, answer: 'sign-in' }, wish)
  await kestova.startAgain(`kestova-desktop://callback${new URL(location ?? '').search}`)
}

/** Signs in from the login page and waits until the program shows its first page. */
export async function signIn(kestova: Kestova, account?: string) {
  const { page } = kestova
  await page.evaluate(() => history.pushState({}, '', '/login'))
  await page.reload()
  await page.getByRole('button', { name: /sign in|log in/i }).first().click()
  await answerSignIn(kestova, account)
  await page.waitForURL((url) => url.pathname !== '/login')
}
