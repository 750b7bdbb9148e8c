export { exploreSearchRoute, gameReviewsRoute } from './explore-query.ts'
