import { LINK_SCHEME } from '../../../shared/link-scheme.ts'

const START = `${LINK_SCHEME}://`
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

export const findLink = (startArguments: readonly string[]) =>
  startArguments.find((argument) => argument.startsWith(START))

export const isSignInCallback = (link: string) => /[?&](code|state)=/.test(link) || link.includes('callback')

/** The client's path that a link asks for; nothing when it asks for none. */
export function routeLink(link: string): string | undefined {
  if (!URL.canParse(link)) return undefined
  const { host, pathname, search } = new URL(link)
  const path = pathname.replace(/^\/+|\/+$/g, '')
  if (host === 'clips') return '/captures?tab=clips'
  if (host === 'styles' && path === '') return '/content?tab=styles'
  if (host === 'styles' && UUID.test(path)) return `/community/styles/${path.toLowerCase()}`
  if (host === 'integrations') return `/integrations/returned${search}`
  return undefined
}

/**
 * Hands links to the page. A page listens only after it has called `takeSignInLink`; links that come earlier are kept
 * until then.
 */
export interface LinkDelivery {
  deliver(link: string): void
  /** The page listens from now on. Answers the sign-in link that waits, once. */
  takeSignInLink(): string | undefined
  /** A page that listened before is back. */
  pageReturned(): void
  /** The page that listened has gone. */
  pageLeft(): void
}

export function createLinkDelivery({
  sendSignIn,
  sendRoute,
}: {
  sendSignIn: (link: string) => void
  sendRoute: (path: string) => void
}): LinkDelivery {
  let isHeard = false
  // A newer link of the same kind takes the older one's place.
  let signInLink: string | undefined
  let route: string | undefined

  function flushRoute() {
    if (route !== undefined) sendRoute(route)
    route = undefined
  }

  function takeSignInLink() {
    isHeard = true
    flushRoute()
    const link = signInLink
    signInLink = undefined
    return link
  }

  return {
    deliver(link) {
      if (isSignInCallback(link)) {
        if (isHeard) sendSignIn(link)
        else signInLink = link
        return
      }
      route = routeLink(link) ?? route
      if (isHeard) flushRoute()
    },
    takeSignInLink,
    pageReturned() {
      const link = takeSignInLink()
      if (link !== undefined) sendSignIn(link)
    },
    pageLeft() {
      isHeard = false
    },
  }
}
