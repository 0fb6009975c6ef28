/** Where the application is published, such as "https://tillora.example"; empty in a build for one machine. */
const productionOrigin = (): string => import.meta.env.VITE_PRODUCTION_ORIGIN ?? ''

/** Hosts on which drafts of the site are looked at. Whoever gets a link must land on the published one. */
function isPreviewHost(host: string): boolean {
  const suffixes: string = import.meta.env.VITE_PREVIEW_HOSTS ?? ''
  return suffixes
    .split(',')
    .map((suffix) => suffix.trim().toLowerCase())
    .some((suffix) => suffix !== '' && (host === suffix || host.endsWith(`.${suffix}`)))
}

/** The origin in front of every link that leaves the application. */
export function getPublicOrigin({
  origin,
  hostname,
}: Pick<Location, 'origin' | 'hostname'> = location): string {
  // Pages opened from a file have the origin "null" or "file://".
  const hasOrigin = /^https?:/.test(origin)
  return hasOrigin && !isPreviewHost(hostname.toLowerCase()) ? origin : productionOrigin()
}

export function isProductionHost(host: string): boolean {
  const production = productionOrigin() && new URL(productionOrigin()).hostname
  return production !== '' && (host === production || host === `www.${production}`)
}
