import { createClient, type SupabaseClientOptions } from '@supabase/supabase-js'
import { BACKEND_ANON_KEY, BACKEND_URL } from './backendAddress'
import type { Database } from './database.types'
import { noteRefusal } from './refusals'

export { BACKEND_ANON_KEY, BACKEND_URL }

/** Where the client keeps the session. It is the name that the client would choose by itself. */
export const SESSION_KEY = `sb-${new URL(BACKEND_URL).hostname.split('.')[0]}-auth-token`

/** Links in e-mails bring a session of their own. The client takes it out of the address as soon as it exists. */
export const openedWithSession: boolean = /[?#&]access_token=/.test(window.location.href)

/** Such a link led to the page for a new password. */
export const openedForNewPassword: boolean = /[#&]type=recovery(&|$)/.test(window.location.hash)

/** The largest reply, a whole catalogue, needs this long on the worst line that still works. */
const LONGEST_REQUEST_MS = 180_000

/**
 * A line can stall without breaking, and the uploads of a device wait for one another: a request without an end would
 * stop them all until somebody reloads the page.
 */
const fetchWithLimit: typeof fetch = async (input, init) => {
  const signal = init?.signal ?? AbortSignal.timeout(LONGEST_REQUEST_MS)
  for (let attempt = 1; ; attempt++) {
    const response = await orLost(fetch(input, { ...init, signal }), signal)
    if (REFUSED.includes(response.status)) noteRefusal()
    if (attempt === ATTEMPTS || !(await wasUndone(response))) {
      const whole = readWhole(response, signal, init?.method !== 'GET')
      return response.ok && OPENS_SESSION.test(String(input)) ? endingByOwnClock(whole) : whole
    }
  }
}

/** A token that has run out is refused too, such as on a device whose clock was set back since it was renewed. */
const REFUSED = [401, 403]

/**
 * A line that breaks is called "Failed to fetch", whatever the browser calls it. Each has other words when it breaks in the
 * middle of an answer, and whoever takes these for a refusal does the same thing twice.
 */
const orLost = <Answer>(asking: Promise<Answer>, signal: AbortSignal): Promise<Answer> =>
  asking.catch((error) => {
    throw signal.aborted ? error : new TypeError('Failed to fetch', { cause: error })
  })

/**
 * Safari's engine may hand on half an answer as if it were whole. Of what was only read nothing can be done twice, and a
 * catalogue takes too long to be looked at twice.
 */
function readWhole(response: Response, signal: AbortSignal, isWrite: boolean): Response {
  const [text, json] = [response.text.bind(response), response.json.bind(response)]
  const mustBeWhole = isWrite && response.headers.get('content-type')?.includes('json')
  const wholeText = async () => {
    const answer = await text()
    if (mustBeWhole && answer) JSON.parse(answer)
    return answer
  }
  return Object.defineProperties(response, {
    text: { value: () => orLost(wholeText(), signal) },
    json: { value: () => orLost(json(), signal) },
  })
}

/** Two requests may each wait for what the other holds. The database then undoes one of them whole. */
const ATTEMPTS = 3

const jsonIn = (response: Response) =>
  response
    .clone()
    .json()
    .catch(() => null)

async function wasUndone(response: Response): Promise<boolean> {
  if (response.status !== 500) return false
  const reply = await jsonIn(response)
  return /^40/.test(reply?.code)
}

const OPENS_SESSION = /\/auth\/v1\/(token|verify|signup)\b/

/**
 * The backend says by its own clock when a session ends, and the client holds that against the device's: one that is an
 * hour fast would renew each new token at once, and for ever, and a slow one would renew none in time. Without that time
 * the client reckons by the device's clock alone, from how long the token lasts.
 */
async function endingByOwnClock(response: Response): Promise<Response> {
  const session = await jsonIn(response)
  if (!session?.expires_at) return response
  const { expires_at: _, ...rest } = session
  return Response.json(rest, response)
}

/** The one connection to the backend: tables, procedures, server functions, channels, files and sign-in. */
export const backendClient = connect({
  storage: window.localStorage,
  storageKey: SESSION_KEY,
  persistSession: true,
  autoRefreshToken: true,
})

/** A connection with a session of its own, for who isn't signed in to the application yet. */
export function connect(auth: SupabaseClientOptions<'public'>['auth']) {
  const client = createClient<Database>(BACKEND_URL, BACKEND_ANON_KEY, {
    auth,
    global: { fetch: fetchWithLimit },
  })
  // The library would repeat a failed read for seven seconds before it says so, and a till without a line has to turn
  // to its own store at once. What is worth a second attempt gets it from the query cache.
  // biome-ignore lint/complexity/useLiteralKeys: the library offers this to no one but its own classes
  client['rest'].retry = false
  return client
}
