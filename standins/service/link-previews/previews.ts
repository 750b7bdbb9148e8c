/*
 * Finds the title, text and picture details that a shared link shows, for each kind of page that
 * has its own. `pagesOf` maps a page's route to a finder that looks the thing up as a guest,
 * builds its usual view and shortens that to a summary. `find` runs the finder and adds the path.
 * Finders throw when there is nothing to show, and `find` turns that into undefined, so callers
 * needn't handle errors.
 */
import {
  activitySummary,
  articleSummary,
  clipSummary,
  gameSummary,
  playlistSummary,
  postSummary,
  profileSummary,
  reviewSummary,
  stylePackSummary,
  type PageSummary,
} from '../../../shared/page-summaries.ts'
import { activityView } from '../activities/views.ts'
import { articleCard } from '../blog/views.ts'
import { clipForOthers } from '../clips/for-others.ts'
import { sharedClipView } from '../clips/views.ts'
import { findGameById } from '../games/catalogue.ts'
import { gameView } from '../games/views.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { playlistView } from '../playlists/views.ts'
import { postView } from '../posts/views.ts'
import { reviewView } from '../reviews/views.ts'
import { packDetail } from '../style-packs/views.ts'
import type { Service } from '../topics.ts'

/** A page whose links show what is on it. */
export interface LinkPreview extends PageSummary {
  /** The page's own path. */
  readonly path: string
}

/**
 * The purpose matters only where making the picture costs more than the text; other finders ignore
 * it. `find` awaits both kinds of result.
 */
type Find = (id: string, purpose: 'text' | 'picture') => PageSummary | Promise<PageSummary>

const GUEST = undefined
/**
 * Matches the whole string in either case, so a slug that merely contains such an id is still
 * treated as a slug.
 */
const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** The pages with something of their own to show, as a guest sees them. */
function pagesOf(service: Service) {
  const { activities, articles, clips, files, people, playlists, posts, profiles, reviews, stylePacks } = service

  // Shared by an activity's page and its bracket, which therefore show the same summary.
  function activity(idOrSlug: string) {
    const found = UUID.test(idOrSlug) ? activities.findFor(GUEST, idOrSlug) : activities.findBySlugFor(GUEST, idOrSlug)
    return activitySummary(activityView(service, found, GUEST))
  }

  return {
    '/clips/shared/:id': async (token, purpose) => {
      const clip = clips.findByLink(token)
      // The copy for others can take a while. A page doesn't wait for it, and a film's poster isn't part of it.
      const isShownItself = purpose === 'picture' && clip.mediaKind === 'IMAGE'
      return clipSummary(sharedClipView(service, isShownItself ? await clipForOthers(service, clip) : clip))
    },
    '/posts/:id': (idOrSlug) => {
      const post = UUID.test(idOrSlug) ? posts.findFor(GUEST, idOrSlug) : posts.findBySlugFor(GUEST, idOrSlug)
      return postSummary(postView(service, post, GUEST))
    },
    '/profile/:id': (name) => {
      const profile = profiles.viewFor(GUEST, people.findNamedFor(GUEST, name))
      // A restricted profile is shown only if its shared form is visible; otherwise it counts as
      // missing.
      if (profile.profileRestricted && !profile.sharedProfileVisible) throw notFound('public profile')
      return profileSummary(profile)
    },
    '/playlists/:id': (id) => playlistSummary(playlistView(service, playlists.findFor(GUEST, id), GUEST)),
    '/reviews/:id': (slug) => reviewSummary(reviewView(service, reviews.findBySlugFor(GUEST, slug))),
    '/activities/:id': activity,
    '/activities/:id/bracket': activity,
    '/community/styles/:id': (id) => {
      const pack = packDetail(service, stylePacks.findFor(GUEST, id), GUEST)
      // A removed template can still be found, so it has to be refused here.
      if (pack.status === 'REMOVED') throw notFound('template')
      return stylePackSummary(pack)
    },
    '/resources/:id': (slug) => articleSummary(articleCard(service, articles.findBySlug(slug))),
    '/games/external/:id': (id) => {
      const game = findGameById(id)
      // The catalogue returns nothing for an unknown id instead of throwing, so the miss is turned
      // into a refusal like the others.
      if (!game) throw notFound('game')
      return gameSummary(gameView(files, game))
    },
  } as const satisfies Readonly<Record<`/${string}`, Find>>
}

/**
 * Taken from the keys in `pagesOf`, so a page added there is known here as well.
 */
type PreviewedPage = keyof ReturnType<typeof pagesOf>

export function createLinkPreviews(service: Service) {
  const pages: Readonly<Record<PreviewedPage, Find>> = pagesOf(service)

  return {
    pages: Object.keys(pages) as PreviewedPage[],
    /** Undefined for everything that a guest can't see, whatever the reason. */
    async find(page: PreviewedPage, id: string, purpose: 'text' | 'picture'): Promise<LinkPreview | undefined> {
      try {
        // The await has to be inside the try, or a finder's rejected promise would escape the
        // catch. The id is encoded for the path: Käthe gives `/profile/K%C3%A4the`.
        return { ...(await pages[page](id, purpose)), path: page.replace(':id', () => encodeURIComponent(id)) }
      } catch (error) {
        // A page without its preview is better than none.
        if (!(error instanceof Refusal)) console.error(`[service] no preview for ${page}:`, error)
        return undefined
      }
    },
  }
}
