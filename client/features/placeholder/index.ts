/** Stands in the place of every page that is still to come. */
export const placeholder = () => import('./PlaceholderPage.vue')
