const files = import.meta.glob<string>('../../../assets/home/*.webp', { eager: true, import: 'default' })

/** A picture of the running program; `scripts/take-showcase-pictures.ts` takes them. */
export const homePicture = (name: string) => files[`../../../assets/home/${name}.webp`]
