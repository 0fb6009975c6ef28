import { articleRefresh } from './academy/refresh'

/** Adds articles for what has none yet, a few with each call. */
export default articleRefresh()
