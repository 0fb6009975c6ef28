import { z } from 'zod'

// It tries whether it may write code for itself, and browsers report the try as a breach of the page's policy.
z.config({ jitless: true })

export { z }
