import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build, defineConfig, type Plugin, type Rolldown } from 'vite'
import { buildSettings } from './scripts/buildSettings.ts'
import { contentPolicy } from './scripts/contentPolicy.ts'
import { guestPages } from './scripts/guestPages.ts'
import { installers } from './scripts/installers.ts'
import { lostImports } from './scripts/lostImports.ts'
import { pageFiles } from './scripts/pageFiles.ts'
import { pageSizes } from './scripts/pageSizes.ts'
import { visitorPages } from './scripts/visitorPages.ts'

/** A shell puts its bridge on the page before anything of ours runs, so its stand-in is a script of its own. */
function shellStandIn(): Plugin {
  return {
    name: 'shell-stand-in',
    apply: 'serve',
    transformIndexHtml: () => [
      {
        tag: 'script',
        attrs: { type: 'module', src: '/src/core/shell/standIn.ts' },
        injectTo: 'head-prepend',
      },
    ],
  }
}

/** Lets a start tell whether the build that it finds was made with other settings, such as for another backend. */
function nameTheSettings(): Plugin {
  let settings = ''
  return {
    name: 'name-the-settings',
    apply: 'build',
    configResolved: ({ env }) => {
      settings = buildSettings(env)
    },
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: 'settings.txt', source: settings })
    },
  }
}

const source = (path: string) => fileURLToPath(new URL(`./src/${path}`, import.meta.url))
const resolve = { alias: { '@': source('') } }

/** Pages import the types of the server functions, and nothing that runs: it would show how the backend works. */
function backendStaysOut(): Plugin {
  const folder = fileURLToPath(new URL('./backend/', import.meta.url))
  return {
    name: 'backend-stays-out',
    apply: 'build',
    load(id) {
      if (id.startsWith(folder))
        this.error(`${id} belongs to the backend. Import its types with "import type".`)
    },
  }
}

/** Every device would keep them for a start without a network, and faces are looked up online. */
const LEFT_OUT = /\/node_modules\/@vladmandic\/face-api\//

/** Browsers ask for the worker at one address for good, so its name never changes. What it says names the build. */
function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    apply: 'build',
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const files = Object.values(bundle)
          .filter((file) => !(file.type === 'chunk' && file.moduleIds.some((id) => LEFT_OUT.test(id))))
          .map(({ fileName }) => fileName)
          .filter((file) => file.startsWith('assets/'))
        const entry = source('core/serviceWorker/worker.ts')
        const results = (await build({
          configFile: false,
          logLevel: 'warn',
          resolve,
          define: { BUILD_FILES: JSON.stringify(files.sort().map((file) => `/${file}`)) },
          build: { write: false, lib: { entry, formats: ['iife'], name: 'worker' } },
        })) as Rolldown.RolldownOutput[]
        this.emitFile({ type: 'asset', fileName: 'sw.js', source: results[0]!.output[0].code })
      },
    },
  }
}

export default defineConfig({
  plugins: [
    react(),
    tailwindcss(),
    shellStandIn(),
    nameTheSettings(),
    installers(),
    backendStaysOut(),
    lostImports(),
    pageFiles(),
    pageSizes(),
    contentPolicy(),
    serviceWorker(),
    // After the worker, which keeps the files before it on every till.
    guestPages(),
    visitorPages(),
  ],
  resolve,
  build: {
    target: 'es2022',
    sourcemap: false,
    // What a page may load is measured by the plugins above.
    chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
    rolldownOptions: {
      // The PDF writer offers to draw HTML and SVG with them. Nothing here does, and devices keep every file of a build.
      external: ['html2canvas', 'canvg'],
      // A file also reaches what lies on a higher floor in this way (`scripts/floors.ts`), whatever else loads it.
      checks: { ineffectiveDynamicImport: false },
    },
  },
})
