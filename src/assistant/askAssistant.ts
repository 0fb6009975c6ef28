import { BACKEND_ANON_KEY, BACKEND_URL } from '@/core/backendAddress'

/**
 * The plain request that the assistant's functions get: a reply is read while it arrives, which the client library can't,
 * and visitors wait for no library. Without a token it asks in nobody's name.
 */
export const askAssistant = (name: string, body: object, token?: string): Promise<Response> =>
  fetch(`${BACKEND_URL}/functions/v1/${name}`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${token ?? BACKEND_ANON_KEY}`,
      ...(token && { apikey: BACKEND_ANON_KEY }),
    },
    body: JSON.stringify(body),
  })
