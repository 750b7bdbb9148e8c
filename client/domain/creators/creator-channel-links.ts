import type { ChannelPlatform } from '../../../shared/service/creators.ts'

export type { ChannelPlatform } from '../../../shared/service/creators.ts'

/** Where creators post, in the order in which forms offer them and in which an unknown link is recognised. */
export const CREATOR_CHANNEL_PLATFORMS: readonly ChannelPlatform[] = ['TWITCH', 'YOUTUBE', 'INSTAGRAM', 'TIKTOK']

const HOSTS = { TWITCH: 'twitch.tv', YOUTUBE: 'youtube.com', INSTAGRAM: 'instagram.com', TIKTOK: 'tiktok.com' }

const CHANNELS = {
  TWITCH: /^(https?:\/\/)?((www|m)\.)?twitch\.tv\/\w{3,25}\/?$/,
  YOUTUBE: /^(https?:\/\/)?((www|m)\.)?youtube\.com\/(@[\w.-]{3,30}|(c|channel|user)\/[\w.-]{1,100})\/?$/,
  INSTAGRAM: /^(https?:\/\/)?(www\.)?instagram\.com\/[\w.]{1,30}\/?$/,
  TIKTOK: /^(https?:\/\/)?(www\.)?tiktok\.com\/@[\w.]{1,24}\/?$/,
}

/** What a link of this kind looks like. */
export const channelLinkPlaceholder = (platform: ChannelPlatform) =>
  `${HOSTS[platform]}/${platform === 'TIKTOK' || platform === 'YOUTUBE' ? '@' : ''}…`

export type ChannelProblem =
  | { readonly kind: 'empty' | 'not-a-channel' }
  | { readonly kind: 'wrong-platform'; readonly detected: ChannelPlatform }

/** What is wrong with a channel's link; nothing for a good one. */
export function checkChannelLink(platform: ChannelPlatform, url: string): ChannelProblem | undefined {
  const link = url.trim()
  if (!link) return { kind: 'empty' }
  if (CHANNELS[platform].test(link)) return undefined
  const detected = CREATOR_CHANNEL_PLATFORMS.find((each) => link.toLowerCase().includes(HOSTS[each]))
  return detected && detected !== platform ? { kind: 'wrong-platform', detected } : { kind: 'not-a-channel' }
}

/** Creators may leave the scheme out. */
export const channelLinkHref = (url: string) => (/^https?:\/\//i.test(url) ? url : `https://${url}`)
