/*
 * Fills the document's head in layers: defaults from the current route, over them whatever a page
 * sets itself, and structured data beside both. Nearly everything is passed as a getter or
 * computed, so the head follows the route and data that load later. A page's getter returns
 * undefined, or an empty list, where it has nothing to say, and the default stays.
 */
import { useHead, useSeoMeta } from '@unhead/vue'
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { useRoute } from 'vue-router'
import type { PageSummary } from '../../../shared/page-summaries.ts'
import { shortLine } from '../../../shared/short-line.ts'
import { appTranslate, getAppI18n } from '../../i18n/index.ts'
import { useConfig } from '../config.ts'

const SITE_NAME = 'Kestova'
const SITE_DESCRIPTION =
  'Kestova is a clipping app and gaming profile for players, streamers and developers — auto-clip your games, turn stream VODs into short clips, and share it all from one profile.'
const SITE_ROBOTS = 'index, follow, max-image-preview:large'
const PREVIEW_IMAGE = '/SocialPreview-v3.png'
/**
 * Cuts only descriptions that come from a summary; one that a page gives itself is used in full.
 */
const MOST_DESCRIPTION_LETTERS = 200

/**
 * Both "a.png" and "/a.png" get exactly one slash after `siteUrl`, provided that it doesn't end in
 * one. Full web addresses pass unchanged.
 */
const absoluteAddress = (address: string) =>
  /^https?:\/\//i.test(address) ? address : `${useConfig().siteUrl}${address.startsWith('/') ? '' : '/'}${address}`

/** The default title and description; the root view installs them. */
export function useDefaultHead() {
  const route = useRoute()
  const title = computed(() => {
    // The innermost route with a title wins over its parents. It holds a translation key, not the
    // text.
    const key = route.matched.findLast(({ meta }) => meta.title)?.meta.title
    return key && appTranslate(key)
  })
  const description = computed(() => route.meta.description ?? SITE_DESCRIPTION)
  // `route.path` has no query or hash, so "/feed?tab=following" names "/feed" as its canonical
  // address.
  const canonical = computed(() => absoluteAddress(route.path))

  useHead({
    title,
    // Only the window's title gets the site's name appended, as in "Feed · Kestova"; link previews
    // have it in `ogSiteName`.
    titleTemplate: (pageTitle) => (pageTitle ? `${pageTitle} · ${SITE_NAME}` : SITE_NAME),
    htmlAttrs: { lang: () => getAppI18n().global.locale.value },
    link: [{ rel: 'canonical', href: canonical }],
  })
  useSeoMeta({
    description,
    robots: () => route.meta.robots ?? SITE_ROBOTS,
    ogType: 'website',
    ogSiteName: SITE_NAME,
    ogUrl: canonical,
    ogTitle: () => title.value ?? SITE_NAME,
    ogDescription: description,
    ogImage: absoluteAddress(PREVIEW_IMAGE),
    twitterCard: 'summary_large_image',
    twitterTitle: () => title.value ?? SITE_NAME,
    twitterDescription: description,
    twitterImage: absoluteAddress(PREVIEW_IMAGE),
  })
}

export interface PageHead {
  /** What links to the page show. The other fields take precedence; `title` alone names the window. */
  summary?: MaybeRefOrGetter<PageSummary | undefined>
  title?: MaybeRefOrGetter<string | undefined>
  description?: MaybeRefOrGetter<string | undefined>
  image?: MaybeRefOrGetter<string | undefined>
  ogType?: MaybeRefOrGetter<'website' | 'article' | 'profile' | undefined>
  noindex?: MaybeRefOrGetter<boolean | undefined>
  canonicalPath?: MaybeRefOrGetter<string | undefined>
}

/** Sets the title and description of one page. Fields that are missing keep the default. */
export function usePageHead({ summary, title, description, image, ogType, noindex, canonicalPath }: PageHead) {
  // Computed once for all the fields below that fall back on it.
  const told = computed(() => toValue(summary))
  const linkTitle = () => toValue(title) ?? told.value?.title
  const words = () =>
    toValue(description) ?? (told.value && shortLine(told.value.description, MOST_DESCRIPTION_LETTERS))
  // An empty `image` isn't nullish, so it also passes over the summary's image and leaves the
  // default preview.
  const imageAddress = () => {
    const address = toValue(image) ?? told.value?.image
    return address ? absoluteAddress(address) : undefined
  }
  useHead({
    title: () => toValue(title),
    // A path takes the place of the default canonical link; without one, the empty list leaves
    // that link alone.
    link: () => {
      const path = toValue(canonicalPath)
      return path ? [{ rel: 'canonical', href: absoluteAddress(path) }] : []
    },
  })
  useSeoMeta({
    description: words,
    robots: () => (toValue(noindex) ? 'noindex, follow' : undefined),
    ogType: () => toValue(ogType) ?? told.value?.ogType,
    ogTitle: linkTitle,
    ogDescription: words,
    ogImage: imageAddress,
    twitterTitle: linkTitle,
    twitterDescription: words,
    twitterImage: imageAddress,
  })
}

/**
 * In JSON these characters occur only inside strings, where such an escape means the same
 * character, so parsing restores the text.
 */
const escapes: Readonly<Record<string, string>> = { '&': '\\u0026', '<': '\\u003c', '>': '\\u003e' }

/** Text that can stand inside a script element without ever closing it. */
export const structuredDataText = (record: object) =>
  JSON.stringify(record).replace(/[&<>]/g, (character) => escapes[character] ?? '')

/**
 * Records with the same `key` replace each other; a page that shows two at once needs two keys.
 */
export function useStructuredData(record: MaybeRefOrGetter<object | undefined>, key = 'entity-jsonld') {
  useHead({
    script: () => {
      const data = toValue(record)
      // `innerHTML` goes in unescaped, so the text has to come from `structuredDataText`. While
      // there is no data, there is no script element.
      return data ? [{ type: 'application/ld+json', key, innerHTML: structuredDataText(data) }] : []
    },
  })
}
