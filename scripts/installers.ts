import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/*
 * The scripts under /downloads/ run outside the page, so where the backend is has to stand in them. A build for one
 * backend writes it in; one that talks to whoever serves it leaves that to the server.
 */

export interface Deployment {
  backend: string
  anonKey: string
  /** Where tills open the application; empty when the build doesn't know. */
  site: string
}

const FOLDER = 'downloads'
/** Other downloads are programs, and not to be touched. */
const INSTALLER = /^[\w-]+-qz-cert\.(cmd|ps1|sh|txt)$/

/** Stands between single quotes in three languages, and a server takes part of it from the request. */
const PLAIN = /^[\w.:/[\]~+=-]*$/

/** Null for what isn't one of them. */
export function readInstaller(publicDir: string, name: string, deployment: Deployment): string | null {
  const file = join(publicDir, FOLDER, name)
  return INSTALLER.test(name) && existsSync(file)
    ? fillInstaller(name, readFileSync(file, 'utf8'), deployment)
    : null
}

function fillInstaller(name: string, text: string, deployment: Deployment): string {
  const values = { BACKEND: deployment.backend, ANON_KEY: deployment.anonKey, SITE: deployment.site }
  let filled = text
  for (const [place, value] of Object.entries(values)) {
    if (!PLAIN.test(value)) throw new Error(`${place} can't stand in a script: ${value}`)
    filled = filled.replaceAll(`{{${place}}}`, value)
  }
  // The command prompt loses its place in a file without them.
  return name.endsWith('.sh') ? filled : filled.replace(/\r?\n/g, '\r\n')
}

const withoutSlash = (address = '') => address.replace(/\/+$/, '')

export function installers(): Plugin {
  let deployment: Deployment
  let folder: string
  return {
    name: 'installers',
    apply: 'build',
    configResolved: ({ env, publicDir }) => {
      folder = publicDir
      deployment = {
        backend: withoutSlash(env.VITE_BACKEND_URL),
        anonKey: env.VITE_BACKEND_ANON_KEY ?? '',
        site: withoutSlash(env.VITE_PRODUCTION_ORIGIN),
      }
    },
    generateBundle() {
      if (!deployment.backend) return
      for (const name of readdirSync(join(folder, FOLDER))) {
        const source = readInstaller(folder, name, deployment)
        if (source !== null) this.emitFile({ type: 'asset', fileName: `${FOLDER}/${name}`, source })
      }
    },
  }
}
