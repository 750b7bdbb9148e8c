/** What people type into a search has no accents and no capitals to speak of. */
export const plainText = (text: string) => text.normalize('NFKD').replaceAll(/\p{M}/gu, '').toLowerCase()
