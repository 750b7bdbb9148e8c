/** Removes accents and capitals, because people leave them out when they search. */
export const plainText = (text: string) => text.normalize('NFKD').replaceAll(/\p{M}/gu, '').toLowerCase()
