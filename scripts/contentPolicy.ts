import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'

/**
 * What a page may load and run. It keeps out the script that somebody smuggles in with a name or a note. Pictures and
 * connections go anywhere: companies keep their logos where they like, and printers have addresses of their own.
 */
const sources = (scripts: string[], botCheck: string) => ({
  'default-src': ["'self'"],
  'script-src': ["'self'", "'wasm-unsafe-eval'", botCheck, ...scripts],
  // Help articles show videos from wherever they are.
  'frame-src': ["'self'", 'blob:', 'https:', botCheck],
  'worker-src': ["'self'", 'blob:'],
  'style-src': ["'self'", "'unsafe-inline'"],
  'font-src': ["'self'", 'data:'],
  'img-src': ['*', 'data:', 'blob:'],
  'media-src': ['*', 'data:', 'blob:'],
  'connect-src': ['*', 'ws:', 'wss:', 'data:', 'blob:'],
  'object-src': ["'none'"],
  'base-uri': ["'self'"],
})

/** Of visitors who allow it; once somebody signs in, and on tills, the page shuts them out again (`siteTags.ts`). */
const SITE_TAGS = {
  VITE_META_PIXEL_SCRIPT: 'https://connect.facebook.net',
  VITE_GOOGLE_TAG_SCRIPT: 'https://www.googletagmanager.com',
  VITE_PLAUSIBLE_SCRIPT: 'https://plausible.io',
}

const digestOf = (script: string) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`

/** Stands in the page itself, so that it holds on every host, and without a network. */
export function contentPolicy(): Plugin {
  let isBuild = false
  let botCheck = ''
  let tags: string[] = []
  return {
    name: 'content-policy',
    configResolved: ({ command, env }) => {
      isBuild = command === 'build'
      botCheck = new URL(env.VITE_TURNSTILE_SCRIPT ?? 'https://challenges.cloudflare.com').origin
      tags = Object.entries(SITE_TAGS).map(([name, usual]) => new URL(env[name] ?? usual).origin)
    },
    transformIndexHtml: {
      order: 'post',
      handler(html) {
        const own = [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(([, script]) => digestOf(script!))
        // The development server puts scripts of its own on the page.
        const allowed = sources([...tags, ...(isBuild ? own : ["'unsafe-inline'"])], botCheck)
        const policy = Object.entries(allowed).map(([kind, from]) => `${kind} ${from.join(' ')}`)
        const tag = `<meta http-equiv="Content-Security-Policy" content="${policy.join('; ')}" />`
        return html.replace('<meta charset="UTF-8" />', (first) => `${first}\n    ${tag}`)
      },
    },
  }
}
