import { createClient } from '@supabase/supabase-js'
import type { Database } from './database.types'

/** Without a setting the application talks to the server that it came from. */
export const BACKEND_URL: string = import.meta.env.VITE_BACKEND_URL || window.location.origin

/** Public by design: it only tells the backend which application asks. */
export const BACKEND_ANON_KEY: string = import.meta.env.VITE_BACKEND_ANON_KEY || 'tillora-local'

/** The one connection to the backend: tables, procedures, server functions, channels, files and sign-in. */
export const backendClient = createClient<Database>(BACKEND_URL, BACKEND_ANON_KEY, {
  auth: { storage: window.localStorage, persistSession: true, autoRefreshToken: true },
})
