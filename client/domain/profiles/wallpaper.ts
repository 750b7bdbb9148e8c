import { avatarFace } from '../../widgets/avatar-face.ts'
import type { Profile } from './profile.ts'

/**
 * The background of a profile without a banner: the squares of the player's generated face, in its colours or those of
 * the theme.
 */
export function wallpaperOf({ displayName, profileTheme }: Pick<Profile, 'displayName' | 'profileTheme'>) {
  const { back, path } = avatarFace(displayName)
  const tile = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="#fff" fill-opacity=".07" d="${path}"/></svg>`
  return {
    backgroundColor: profileTheme ? 'color-mix(in oklab, var(--accent) 40%, var(--color-page))' : back,
    backgroundImage: `url('data:image/svg+xml,${encodeURIComponent(tile)}')`,
    backgroundSize: '96px',
    backgroundPosition: 'center',
  }
}
