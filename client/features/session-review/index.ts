export { default as SessionReviewOverlay } from './SessionReviewOverlay.vue'
