import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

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

/** Lets a local start tell whether the build it finds was made for another backend. */
function nameTheBackend(): Plugin {
  let backend = ''
  return {
    name: 'name-the-backend',
    apply: 'build',
    configResolved: ({ env }) => {
      backend = `${env.VITE_BACKEND_URL ?? ''} ${env.VITE_BACKEND_ANON_KEY ?? ''}`
    },
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: 'backend.txt', source: backend })
    },
  }
}

export default defineConfig({
  plugins: [react(), tailwindcss(), shellStandIn(), nameTheBackend()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  build: { target: 'es2022', sourcemap: false },
})
