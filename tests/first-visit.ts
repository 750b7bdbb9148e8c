import type { Page } from 'playwright'

const TOURS = [
  'preview.tour',
  'preview.vodTour',
  'content.tour',
  'captionStudio.tour',
  'profile.tour',
  'stylePackEditor.tour',
]

/** Answers the questions of the first visit to clips and editors, and marks their tours as seen. */
export async function passFirstVisits(page: Page) {
  for (const tour of TOURS) await page.evaluate(`localStorage.setItem('kestova.${tour}Seen', '1')`)
  await page.evaluate(() => electronAPI.media.setConsent(false))
}

/** Opens the clips of a player who has just signed in, without changing what goes to the cloud. */
export async function openClipsSignedIn(page: Page) {
  await page.goto('http://kestova.localhost/content?tab=clips')
  await page.getByRole('dialog', { name: 'Cloud settings' }).getByRole('button', { name: 'Save' }).click()
}
