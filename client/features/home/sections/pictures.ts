const files = import.meta.glob<string>('../../../assets/home/*.webp', { eager: true, import: 'default' })

/** The address of a picture of the running program. `scripts/take-showcase-pictures.ts` makes them. */
export const homePicture = (name: string) => files[`../../../assets/home/${name}.webp`]
