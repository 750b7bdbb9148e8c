import { authorize } from '../standins/service/sign-in-as.ts'
import type { Kestova } from './kestova.ts'

type Program = Pick<Kestova, 'page' | 'seen' | 'serviceUrl' | 'startAgain'>

/** Answers the sign-in page for the player, and gives the program the link with which the browser returns. */
export async function answerSignIn(
  kestova: Omit<Program, 'page'>,
  account = 'email|player-mirelle',
  whileInBrowser: () => Promise<unknown> = async () => {},
) {
  const address = await kestova.seen(({ opened }) => opened.findLast((each) => each.includes('/identity/authorize')))
  await whileInBrowser()
  const wish = Object.fromEntries(new URL(address).searchParams)
  const { location } = await authorize(kestova.serviceUrl, { account, answer: 'sign-in' }, wish)
  await kestova.startAgain(`kestova-desktop://callback${new URL(location ?? '').search}`)
}

/** Signs in from the prompt of a page that needs an account, and leaves that page again. */
export async function signIn(kestova: Program, account?: string) {
  const { page } = kestova
  await page.goto('http://kestova.localhost/playlists/create')
  await page.getByRole('dialog').getByRole('button', { name: 'I have an account' }).click()
  await answerSignIn(kestova, account)
  await page.getByRole('dialog', { name: 'New playlist' }).getByRole('button', { name: 'Cancel' }).click()
  await page.waitForURL((url) => !url.pathname.startsWith('/playlists'))
}
