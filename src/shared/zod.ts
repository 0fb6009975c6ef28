import * as z from 'zod/mini'
import { MISSING } from './missing'

z.config({
  // It tries whether it may write code for itself, and browsers report the try as a breach of the page's policy.
  jitless: true,
  // This edition brings no words of its own; a form's schema says what it misses, and this stands where it doesn't.
  customError: ({ input }) => (input == null || input === '' ? MISSING : 'Check this'),
})

export { z }
