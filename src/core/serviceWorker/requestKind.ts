export type RequestKind = 'page' | 'asset' | 'image' | 'other'

const BACKEND = /^\/(auth|rest|functions|storage|realtime)\/v1\//
const PUBLIC_IMAGE = /\/storage\/v1\/(object|render\/image)\/public\//

/** Decides who answers a request. The worker leaves everything that is "other" to the browser. */
export function kindOf(request: Request, origin: string): RequestKind {
  if (request.method !== 'GET') return 'other'
  const url = new URL(request.url)
  const { pathname } = url
  const ours = url.origin === origin
  if (isNavigation(request) || (ours && /\.html?$/i.test(pathname))) {
    return ours && isScreen(pathname) ? 'page' : 'other'
  }
  if (ours && (pathname.startsWith('/assets/') || /\.(m?js|css|woff2?)$/i.test(pathname))) return 'asset'
  return isImage(request, pathname) ? 'image' : 'other'
}

const isNavigation = ({ mode, destination }: Request) => mode === 'navigate' || destination === 'document'

/** A download or a link of the backend is opened like a screen, but the application can't stand in for it. */
function isScreen(pathname: string): boolean {
  if (BACKEND.test(pathname) || pathname.startsWith('/downloads/')) return false
  return !/\.[^./]+$/.test(pathname) || /\.html?$/i.test(pathname)
}

function isImage({ destination }: Request, pathname: string): boolean {
  if (PUBLIC_IMAGE.test(pathname)) return true
  // Anything else in storage is somebody's document, shown to those who may see it. It must not stay on a till.
  if (pathname.includes('/storage/v1/')) return false
  return destination === 'image' || /\.(png|jpe?g|webp|gif|svg|avif)$/i.test(pathname)
}
