/*
 * Joins a fixed list of networks with the addresses in the configuration, and drops those whose
 * address is empty or absent. The configuration is read at each call, and the result keeps the
 * order of the list.
 */
import { useConfig } from '../../core/config.ts'

/**
 * Each key is looked up in the configuration's links, so it has to match a name there.
 */
const NETWORKS = [
  { key: 'communityInvite', label: 'Discord', icon: 'tabler-brand-discord' },
  { key: 'x', label: 'X', icon: 'tabler-brand-x' },
  { key: 'instagram', label: 'Instagram', icon: 'tabler-brand-instagram' },
  { key: 'youtube', label: 'YouTube', icon: 'tabler-brand-youtube' },
  { key: 'tiktok', label: 'TikTok', icon: 'tabler-brand-tiktok' },
  { key: 'bluesky', label: 'Bluesky', icon: 'tabler-brand-bluesky' },
  { key: 'linkedin', label: 'LinkedIn', icon: 'tabler-brand-linkedin' },
  { key: 'facebook', label: 'Facebook', icon: 'tabler-brand-facebook' },
] as const

/** Where Kestova can be followed; a deployment names only those networks that it is on. */
export const socialProfiles = () =>
  NETWORKS.map((network) => ({ ...network, address: useConfig().links[network.key] })).filter(({ address }) => address)
