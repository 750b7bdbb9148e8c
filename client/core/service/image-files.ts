/** Drawings that can carry scripts; nobody may upload them. */
export const isSvgFile = ({ type, name }: Pick<File, 'type' | 'name'>) =>
  type === 'image/svg+xml' || type === 'image/svg' || /\.svgz?$/i.test(name)
