type Marks = readonly (readonly [name: string, mark: RegExp])[]

// Browsers name those that they descend from as well: the first mark that fits tells them apart.
const BROWSERS: Marks = [
  ['Edge', /Edg(e|A|iOS)?\//],
  ['Opera', /OPR\/|Opera/],
  ['Samsung Internet', /SamsungBrowser/],
  ['Facebook', /FBAN|FBAV/],
  ['Instagram', /Instagram/],
  ['Firefox', /Firefox\/|FxiOS/],
  ['Chrome', /Chrome\/|CriOS/],
  ['Safari', /Safari\//],
]

const SYSTEMS: Marks = [
  ['Windows', /Windows/],
  ['Android', /Android/],
  ['iOS', /iPhone|iPad|iPod/],
  ['ChromeOS', /CrOS/],
  ['macOS', /Mac OS X/],
  ['Linux', /Linux/],
]

const find = (marks: Marks, agent: string) => marks.find(([, mark]) => mark.test(agent))?.[0] ?? null

export const browserOf = (agent: string) => find(BROWSERS, agent)
export const systemOf = (agent: string) => find(SYSTEMS, agent)

export function deviceOf(agent: string): string | null {
  if (!agent) return null
  // Android tablets leave out the word "Mobile".
  if (/iPad|Tablet|Android(?!.*Mobile)/.test(agent)) return 'tablet'
  return /Mobi|iPhone|iPod/.test(agent) ? 'mobile' : 'desktop'
}

/** As the network in front of the site has found it; "XX" and "T1" stand for an unknown country and an anonymous network. */
export function placeOf(headers: Headers) {
  const country = headers.get('cf-ipcountry')
  return {
    country: country && !['XX', 'T1'].includes(country) ? country : null,
    city: headers.get('cf-ipcity'),
  }
}
