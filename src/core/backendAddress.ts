/** Without a setting the application talks to the server that it came from. */
export const BACKEND_URL: string = import.meta.env.VITE_BACKEND_URL || window.location.origin

/** Public by design: it only tells the backend which application asks. */
export const BACKEND_ANON_KEY: string = import.meta.env.VITE_BACKEND_ANON_KEY || 'tillora-local'
