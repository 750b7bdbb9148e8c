/*
 * Turns a full profile into the one that a stranger gets. A public profile passes through with its
 * follower counts adjusted. A private one is rebuilt from a short list of fields, to which the
 * shared part is added when the player has made it public.
 */
import { defined } from '../../../shared/defined.ts'
import type { Profile } from './profile.ts'

/** What the service sends of a private player to those who don't follow them. */
function outlineOf(profile: Profile): Profile {
  return {
    userId: profile.userId,
    displayName: profile.displayName,
    profilePictureLink: profile.profilePictureLink ?? null,
    verified: profile.verified ?? false,
    staff: profile.staff ?? false,
    developer: profile.developer ?? false,
    userTag: profile.userTag ?? null,
    privateAccount: true,
    profileRestricted: true,
    showBadgesOnShared: profile.showBadgesOnShared ?? true,
    bio: '',
    links: [],
    connectionCount: 0,
    ...defined({
      hideFollowerCount: profile.hideFollowerCount,
      createdAt: profile.createdAt,
      connectionPrivacy: profile.connectionPrivacy,
    }),
  }
}

/**
 * Links without a `showOnShared` setting count as shown, while pronouns need
 * `showPronounsOnShared` to be truthy.
 */
function sharedPartOf(profile: Profile): Partial<Profile> {
  const { twitch, youtube, discord } = profile.integrationData ?? {}
  return {
    sharedProfilePublic: true,
    sharedProfileVisible: true,
    bio: profile.bio ?? '',
    bioMentions: profile.bioMentions ?? [],
    links: (profile.links ?? []).filter(({ showOnShared }) => showOnShared !== false),
    integrationData: defined({ twitch, youtube, discord }),
    ...defined({
      bannerImageLink: profile.bannerImageLink,
      linkHeaders: profile.linkHeaders,
      sharedBlockLayouts: profile.sharedBlockLayouts,
      profileTheme: profile.profileTheme,
      showPronounsOnShared: profile.showPronounsOnShared,
      pronouns: profile.showPronounsOnShared ? profile.pronouns : undefined,
    }),
  }
}

/** The player's own profile, as a stranger sees it. */
export function toVisitorProfile(profile: Profile): Profile {
  // A setting that isn't there hides nothing; a count that isn't known becomes null, as a hidden
  // one does.
  const isHidden = profile.hideFollowerCount === true
  const counts = {
    followerCount: isHidden ? null : (profile.followerCount ?? null),
    followingCount: isHidden ? null : (profile.followingCount ?? null),
  }
  if (!profile.privateAccount) return { ...profile, ...counts }
  // The order matters: the shared part replaces the empty bio and links of the outline.
  return { ...outlineOf(profile), ...(profile.sharedProfilePublic && sharedPartOf(profile)), ...counts }
}
