export { default as GalleryCard } from './GalleryCard.vue'
