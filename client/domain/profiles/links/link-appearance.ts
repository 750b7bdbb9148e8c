import { detectService } from '../../../widgets/detect-service.ts'
import { isHexColor } from '../theme/colors.ts'
import { widgetDefinition, widgetOfIntegration } from '../widgets.ts'
import type { ProfileLink } from './profile-links.ts'

export const LINK_COLOR_SWATCHES = [
  '#14b8a6',
  '#8b5cf6',
  '#ec4899',
  '#84cc16',
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#0ea5e9',
  '#3b82f6',
  '#64748b',
] as const

/** What stands for a link: its own picture, or an icon on a colour. */
export interface LinkAppearance {
  readonly icon: string
  /** The icon comes from the library that players choose from: `LibraryIcon` draws it. */
  readonly isLibraryIcon: boolean
  readonly color?: string
  readonly image?: string
}

const MAX_KEY_LENGTH = 50
const ICON_KEY = /^[a-z\d]+(?:-[a-z\d]+)*$/

/** The library's name for an icon that a tag or a link names; nothing for what can't be one. */
export const libraryIconName = (key: string | null | undefined) =>
  key && key.length <= MAX_KEY_LENGTH && ICON_KEY.test(key) ? `tabler-${key}` : undefined

type Look = Pick<ProfileLink, 'linkAddress' | 'iconMode' | 'iconKey' | 'color' | 'imageUrl' | 'integration'>

function brandOf({ integration, linkAddress }: Look): LinkAppearance | undefined {
  const widget = integration && widgetOfIntegration(integration)
  if (widget) {
    const { icon, brandColor } = widgetDefinition(widget)
    return { icon, color: brandColor, isLibraryIcon: false }
  }
  const { icon, color, isRecognized } = detectService(linkAddress)
  return isRecognized ? { icon, color, isLibraryIcon: false } : undefined
}

export function appearanceOf(link: Look): LinkAppearance {
  const { iconMode = 'BRAND', iconKey, imageUrl } = link
  const color = isHexColor(link.color) ? { color: link.color } : {}
  if (iconMode === 'IMAGE' && imageUrl) {
    return { icon: 'tabler-link', isLibraryIcon: false, image: imageUrl, ...color }
  }
  const brand = iconMode === 'BRAND' ? brandOf(link) : undefined
  if (brand) return brand
  const chosen = libraryIconName(iconKey)
  return { icon: chosen ?? 'tabler-link', isLibraryIcon: chosen !== undefined, ...color }
}
