type PickedFile = Pick<File, 'type' | 'name'>

const ACTIVITY_PICTURES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp']
const IMAGES = new Set([...ACTIVITY_PICTURES, 'image/jpg'])

/** Drawings that can carry scripts; nobody may upload them. */
export const isSvgFile = ({ type, name }: PickedFile) =>
  type === 'image/svg+xml' || type === 'image/svg' || /\.svgz?$/i.test(name)

export const isAllowedImageFile = ({ type }: PickedFile) => IMAGES.has(type)
export const isVideoFile = ({ type }: PickedFile) => type.startsWith('video/')

export const isActivityPicture = ({ type }: PickedFile) => ACTIVITY_PICTURES.includes(type)
/** What pickers of pictures offer. */
export const PICTURE_TYPES = ACTIVITY_PICTURES.join(',')
