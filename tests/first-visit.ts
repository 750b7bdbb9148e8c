import type { Page } from 'playwright'

const TOURS = ['preview', 'content', 'captionStudio', 'stylePackEditor']

/** Answers what Kestova asks at the first visits to the clips and their editors, and takes their tours as seen. */
export const passFirstVisits = (page: Page) =>
  page.evaluate(async (tours) => {
    for (const tour of tours) localStorage.setItem(`kestova.${tour}.tourSeen`, '1')
    await electronAPI.media.setConsent(false)
  }, TOURS)

/** Opens the clips of a player who has just signed in, and leaves the cloud's settings as they are. */
export async function openClipsSignedIn(page: Page) {
  await page.goto('http://kestova.localhost/content?tab=clips')
  await page.getByRole('dialog', { name: 'Cloud settings' }).getByRole('button', { name: 'Save' }).click()
}
