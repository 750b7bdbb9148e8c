/** The largest box with this ratio that fits into its container. The container's size must not depend on it. */
export const fitInside = (ratio: number) => ({ aspectRatio: ratio, width: `min(100cqw, ${ratio * 100}cqh)` })

export const WIDE = 16 / 9

export const ratioOf = ({ width, height }: { width?: number; height?: number }) =>
  width && height ? width / height : WIDE
