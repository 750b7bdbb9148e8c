/*
 * Installs Unhead in the app, so that components can set the page's title and meta tags.
 */
import { createHead } from '@unhead/vue/client'
import type { AppContext } from '../start.ts'

export default function documentHead({ app }: AppContext) {
  app.use(createHead())
}
