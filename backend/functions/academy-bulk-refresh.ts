import { articleRefresh } from './academy/refresh'

/** Rewrites the articles that stand, a few with each call. */
export default articleRefresh()
