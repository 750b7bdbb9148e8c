export { gameReviewsRoute } from './explore-query.ts'
