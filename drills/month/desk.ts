import type { Client } from '../../backend/testing'

/** What the office's pages ask with, whoever sits there. */
export const desk = { backendClient: null as unknown as Client }
