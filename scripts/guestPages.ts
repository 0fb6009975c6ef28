import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build, type Plugin, type Rolldown, type UserConfig } from 'vite'
import { contentPolicy } from './contentPolicy.ts'

/**
 * Compressed, scripts and styles together. On a slow line of 1 Mbit/s this takes 0.4 s; the rest of the second goes to the
 * way there and back, three times.
 */
const LARGEST_KB = 50

const project = fileURLToPath(new URL('..', import.meta.url))

/** A small library with the same interface in place of the one that the application loads: it is a fifth of its size. */
const SMALL_REACT = [
  { find: /^react\/jsx-runtime$/, replacement: 'preact/jsx-runtime' },
  { find: /^react-dom\/client$/, replacement: 'preact/compat/client' },
  { find: /^react(-dom)?$/, replacement: 'preact/compat' },
]

/** By itself a browser learns of the second script, and of the styles, only from the first. */
function withAllFiles({ fileName, source }: Rolldown.OutputAsset, output: Rolldown.RolldownOutput['output']) {
  if (!fileName.endsWith('.html')) return source
  const links = output.flatMap(({ fileName: file }) => {
    if (file.endsWith('.css')) return `<link rel="stylesheet" crossorigin href="/${file}">`
    return file.endsWith('.js') ? `<link rel="modulepreload" crossorigin href="/${file}">` : []
  })
  return String(source).replace('</title>', `</title>\n    ${links.join('\n    ')}`)
}

/**
 * What guests open on their own phones is a page by itself, `join.html`, with none of the application's files: they come
 * once, on whatever line the shop has, and have nothing of ours yet.
 */
export function guestPages(): Plugin {
  let resolve: UserConfig['resolve']
  return {
    name: 'guest-pages',
    apply: 'build',
    config: (config) => {
      resolve = config.resolve
    },
    generateBundle: {
      order: 'post',
      async handler() {
        const root = `${project}src/site/join`
        const { output } = (await build({
          configFile: false,
          logLevel: 'warn',
          root,
          envDir: project,
          publicDir: false,
          resolve: {
            alias: [
              ...Object.entries(resolve?.alias ?? {}).map(([find, replacement]) => ({ find, replacement })),
              ...SMALL_REACT,
            ],
          },
          plugins: [react(), tailwindcss(), contentPolicy()],
          build: { write: false, target: 'es2022', rolldownOptions: { input: `${root}/join.html` } },
        })) as Rolldown.RolldownOutput
        const styles = readFileSync(`${root}/join.css`, 'utf8')
        const controls = output.flatMap((file) => (file.type === 'chunk' ? file.moduleIds : []))
        for (const file of controls.filter((id) => id.endsWith('.tsx') && !id.startsWith(root))) {
          const name = file.slice(`${project}src`.length)
          if (!styles.includes(`"../..${name}"`))
            this.error(`join.css must name ${name}, or it has no styles`)
        }
        let size = 0
        for (const file of output) {
          const source = file.type === 'chunk' ? file.code : withAllFiles(file, output)
          size += gzipSync(source).length / 1000
          this.emitFile({ type: 'asset', fileName: file.fileName, source })
        }
        if (size > LARGEST_KB) {
          this.error(`The page for guests loads ${Math.round(size)} kB; it may load ${LARGEST_KB}`)
        }
      },
    },
  }
}
