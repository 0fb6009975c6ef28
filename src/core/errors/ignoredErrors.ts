/** Failures that are nobody's fault, or not ours: reporting them would bury those that matter. */
const BENIGN_ERROR_FRAGMENTS = [
  'ResizeObserver',
  'Loading chunk',
  'dynamically imported module',
  'Script error',
  'webkit.messageHandlers',
  'Non-Error promise rejection captured',
  "Can't find variable: gmo",
  "Can't find variable: fbq",
  "Can't find variable: ga",
  "Can't find variable: gtag",
  'fbevents.js',
  'connect.facebook.net',
  'gtag is not defined',
  'googletagmanager',
  'google-analytics',
  'AbortError',
  'The operation was aborted',
  'The user aborted a request',
  'signal is aborted without reason',
  'cancelled',
  'NetworkError when attempting to fetch resource',
  "Can't find variable: EmptyRanges",
  'EmptyRanges',
  'QZ Tray is not running',
  '[Drawer] Kick failed',
  'Invalid Refresh Token',
  'Refresh Token Not Found',
].map((fragment) => fragment.toLowerCase())

const NETWORK_FAILURE_FRAGMENTS = [
  'failed to fetch',
  'load failed',
  'networkerror',
  'network request failed',
  'signal is aborted',
  'aborted a request',
  // Requests with a limit of their own, such as the probes for a line.
  'signal timed out',
  'operation timed out',
]

/** What React says to developers through the console's error output. */
const DEVELOPMENT_WARNINGS = [
  'React DevTools',
  'not wrapped in act(',
  'findDOMNode is deprecated',
  'In HTML, ',
]

const OWN_MESSAGES = ['Failed to log error to database', 'Original error:']

/** Reporting a failed report would never end; those of outside services tell nothing about ours. */
const UNREPORTED_ADDRESSES = [
  'log-error',
  'send-critical-error-alert',
  'track-event',
  'announce-deployment',
  '_vc=',
  'connect.facebook.net',
  'facebook.com/tr',
  'googletagmanager.com',
  'google-analytics.com',
  'plausible.io',
]

/** Social-media apps open links with these marks in browsers that inject scripts of their own. */
const IN_APP_BROWSER_MARKS = ['fbclid=', 'utm_source=fb', 'utm_source=ig', 'igshid=']

const holdsOneOf = (text: string, fragments: string[]) => {
  const lowerCase = text.toLowerCase()
  return fragments.some((fragment) => lowerCase.includes(fragment))
}

export const isBenign = (text: string): boolean => holdsOneOf(text, BENIGN_ERROR_FRAGMENTS)
export const isNetworkFailure = (message: string): boolean => holdsOneOf(message, NETWORK_FAILURE_FRAGMENTS)
export const isUnreportedAddress = (address: string): boolean => holdsOneOf(address, UNREPORTED_ADDRESSES)

export function isConsoleNoise(text: string): boolean {
  return (
    text.length < 5 ||
    isBenign(text) ||
    [...OWN_MESSAGES, ...DEVELOPMENT_WARNINGS].some((fragment) => text.includes(fragment))
  )
}

export function isInjectedScriptError(message: string, filename: string): boolean {
  const isCutOff = message.includes('SyntaxError') && /Unexpected end of input|Unexpected token/.test(message)
  return (
    isCutOff &&
    (filename === '' || filename === window.location.href || holdsOneOf(filename, IN_APP_BROWSER_MARKS))
  )
}
