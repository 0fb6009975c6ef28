/*
 * Stands for `@/core/backendClient` where a test runs a till against a real local backend:
 *
 *   vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
 *
 * What the till then talks with is whatever the test has put into `till.client`.
 */
export let backendClient: unknown = null
export let BACKEND_URL = ''
export const BACKEND_ANON_KEY = 'tillora-local'
export const SESSION_KEY = 'sb-test-auth-token'

export const till = {
  get client() {
    return backendClient
  },
  set client(client: unknown) {
    backendClient = client
  },
  set url(url: string) {
    BACKEND_URL = url
  },
}
