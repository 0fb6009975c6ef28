/*
 * Reads the `Prefer` and `Accept` headers into plain settings, each with defaults for a missing
 * header. Preferences that aren't understood are passed over unless the request asks for strict
 * handling, which turns them into a 400. An `Accept` header without a known type is refused with a
 * 406.
 */
import { refuse } from '../errors'

/** What a request asks for in its `Prefer` header. */
export interface Preferences {
  returns: 'representation' | 'minimal' | 'headers-only'
  count: boolean
  resolution?: 'merge-duplicates' | 'ignore-duplicates'
  missingAsDefault: boolean
  maxAffected?: number
  /** What the reply says it has followed. */
  applied: string[]
}

const VALUES: Record<string, RegExp> = {
  return: /^(representation|minimal|headers-only)$/,
  count: /^(exact|planned|estimated)$/,
  resolution: /^(merge|ignore)-duplicates$/,
  missing: /^(default|null)$/,
  handling: /^(strict|lenient)$/,
  'max-affected': /^\d{1,9}$/,
}

export function parsePreferences(header: string | null): Preferences {
  const known = new Map<string, string>()
  const unknown: string[] = []
  for (const preference of (header ?? '').split(',')) {
    const text = preference.trim()
    const [name = '', value = ''] = text.split('=')
    // The first valid value of a name wins: `count=exact, count=planned` keeps `exact`. A known
    // name with a value outside its pattern counts as unknown.
    if (VALUES[name]?.test(value)) known.set(name, known.get(name) ?? value)
    else if (text !== '') unknown.push(text)
  }
  // Looked up after the loop, because `handling=strict` may stand behind the preferences that it
  // judges.
  const strict = known.get('handling') === 'strict'
  if (strict && unknown.length > 0) {
    throw refuse(400, {
      code: 'PGRST122',
      message: 'Invalid preferences given with handling=strict',
      details: `Invalid preferences: ${unknown.join(', ')}`,
    })
  }
  // The limit takes effect under strict handling alone; otherwise `maxAffected` stays undefined.
  const limit = known.get('max-affected')
  return {
    returns: (known.get('return') ?? 'minimal') as Preferences['returns'],
    // Planned and estimated counts save a hosted project time; here the exact one is as quick.
    count: known.has('count'),
    resolution: known.get('resolution') as Preferences['resolution'],
    missingAsDefault: known.get('missing') === 'default',
    maxAffected: strict && limit !== undefined ? Number(limit) : undefined,
    applied: [...known].map(([name, value]) => `${name}=${value}`),
  }
}

/** The form of a reply's body. */
export interface Format {
  type: string
  csv: boolean
  /** Exactly one row, without the list around it. */
  single: boolean
  stripNulls: boolean
}

export function parseAccept(header: string | null): Format {
  const wanted = (header ?? '*/*').split(',').map((type) => type.trim().toLowerCase())
  for (const type of wanted) {
    const name = type.split(';')[0]!
    const stripNulls = /;\s*nulls=stripped/.test(type)
    if (['*/*', 'application/*', 'application/json', 'application/vnd.pgrst.array+json'].includes(name)) {
      return { type: 'application/json', csv: false, single: false, stripNulls }
    }
    if (name === 'application/vnd.pgrst.object+json')
      return { type: name, csv: false, single: true, stripNulls }
    if (name === 'text/csv') return { type: name, csv: true, single: false, stripNulls: false }
  }
  throw refuse(406, {
    code: 'PGRST107',
    message: `None of these media types are available: ${wanted.join(', ')}`,
  })
}
