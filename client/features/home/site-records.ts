/*
 * Builds two schema.org records, one for the organization and one for the website, from the
 * configured address and links.
 */
import { useConfig } from '../../core/config.ts'

const VOCABULARY = 'https://schema.org'

/** Information about the company, for search engines. */
export function siteRecords() {
  const { siteUrl, links } = useConfig()
  const url = siteUrl.replace(/\/+$/, '')
  // Links without a value are dropped. If none is left, the record has no `sameAs` at all.
  const profiles = [links.communityInvite, links.instagram, links.bluesky].filter(Boolean)
  return [
    {
      '@context': VOCABULARY,
      '@type': 'Organization',
      name: 'Kestova',
      url,
      logo: `${url}/KestovaStatic.png`,
      ...(profiles.length > 0 && { sameAs: profiles }),
    },
    { '@context': VOCABULARY, '@type': 'WebSite', name: 'Kestova', url },
  ]
}
