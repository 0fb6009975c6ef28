import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { gzipSync } from 'node:zlib'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build, type InlineConfig, type Plugin, type Rolldown, type UserConfig } from 'vite'
import { ENTERPRISE_DESCRIPTION, ENTERPRISE_TITLE } from '../src/site/enterprise/enterpriseHead.ts'
import { contentPolicy } from './contentPolicy.ts'
import { lostImports } from './lostImports.ts'
import { closureOf } from './pageFiles.ts'

const project = fileURLToPath(new URL('..', import.meta.url))
const root = `${project}src/site/visitors`

interface VisitorsPage {
  /** The host's file for the address. */
  file: string
  address: string
  /** What the page is made of, below `src/site`. */
  module: string
  /** Without them it is named and described as the application is. */
  title?: string
  description?: string
}

const PAGES: VisitorsPage[] = [
  { file: 'home.html', address: '/', module: 'landing/Landing.tsx' },
  {
    file: 'enterprise.html',
    address: '/enterprise',
    module: 'enterprise/Enterprise.tsx',
    title: ENTERPRISE_TITLE,
    description: ENTERPRISE_DESCRIPTION,
  },
]

/**
 * Compressed, with its styles. On a slow line of 200 kB/s this takes a quarter of a second, and the first words stand after
 * one.
 */
const LARGEST_KB = 50

const SECTIONS_LIST = '/LandingSections.tsx'
/** It stands on the first screen. */
const AT_ONCE = 'HeroSection'
const LATER = '\0later:'

/** Gives each section below the first screen a file of its own, which is loaded when somebody comes near it. */
function sectionsLater(): Plugin {
  return {
    name: 'sections-later',
    enforce: 'pre',
    async resolveId(source, importer) {
      if (!importer?.endsWith(SECTIONS_LIST) || !source.startsWith('./sections/')) return
      if (source.endsWith(AT_ONCE)) return
      const section = await this.resolve(source, importer, { skipSelf: true })
      return section && LATER + section.id
    },
    load(id) {
      if (!id.startsWith(LATER)) return
      const file = id.slice(LATER.length)
      const name = /(\w+)\.tsx$/.exec(file)![1]!
      return `import { later } from ${JSON.stringify(`${root}/later.tsx`)}
        export const ${name} = later('${name}', async () => (await import(${JSON.stringify(file)})).${name})`
    },
  }
}

/** The styles are those of what the pages are made of, and no others. */
function stylesOf(modules: string[]): Plugin {
  const sources = modules.filter((id) => id.startsWith(`${project}src/`) && /\.tsx?$/.test(id))
  return {
    name: 'styles-of-pages',
    enforce: 'pre',
    transform: (code, id) =>
      id.endsWith('/visitors.css') ? code + sources.map((id) => `@source "${id}";\n`).join('') : null,
  }
}

type Chunk = Rolldown.OutputChunk

const chunksOf = (output: Rolldown.RolldownOutput['output']): Chunk[] =>
  output.filter((file) => file.type === 'chunk')

interface Drawn {
  pages: Map<VisitorsPage, string>
  /** What the pages say that nobody has vouched for yet. */
  unconfirmed: string[]
}

/** Draws the pages here and now. */
async function drawn(chunks: Chunk[]): Promise<Drawn> {
  const folder = mkdtempSync(join(tmpdir(), 'visitors-'))
  try {
    writeFileSync(join(folder, 'package.json'), '{"type":"module"}')
    for (const { fileName, code } of chunks) {
      mkdirSync(dirname(join(folder, fileName)), { recursive: true })
      writeFileSync(join(folder, fileName), code)
    }
    const entry = chunks.find(({ isEntry }) => isEntry)!
    const { htmlOf, unconfirmedClaims } = await import(pathToFileURL(join(folder, entry.fileName)).href)
    const pages = new Map<VisitorsPage, string>()
    for (const page of PAGES) pages.set(page, await htmlOf(page.address))
    return { pages, unconfirmed: unconfirmedClaims() }
  } finally {
    rmSync(folder, { recursive: true })
  }
}

const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;')

function headOf({ title, description }: VisitorsPage): string {
  const application = readFileSync(`${project}index.html`, 'utf8')
  const named = title ? `<title>${escaped(title)}</title>` : /<title>.*<\/title>/.exec(application)![0]
  const described = description
    ? `<meta name="description" content="${escaped(description)}" />`
    : /<meta\s+name="description"[^>]*>/.exec(application)![0]
  return `${named}\n    ${described}`
}

function finished(
  page: VisitorsPage,
  html: string,
  template: string,
  output: Rolldown.RolldownOutput['output'],
) {
  const chunks = new Map(chunksOf(output).map((chunk) => [chunk.fileName, chunk]))
  const own = [...chunks.values()].find(({ moduleIds }) =>
    moduleIds.includes(`${project}src/site/${page.module}`),
  )!
  // By itself a browser learns of them only from the first script.
  const scripts = [...closureOf(chunks, own)]
    .filter(({ isEntry }) => !isEntry)
    .map(({ fileName }) => `<link rel="modulepreload" crossorigin href="/${fileName}">`)
  const styles = output.find(({ fileName }) => fileName.endsWith('.css')) as Rolldown.OutputAsset
  return template
    .replace(/\s*<link rel="(stylesheet|modulepreload)"[^>]*>/g, '')
    .replace('<title></title>', () =>
      [headOf(page), `<style>${styles.source}</style>`, ...scripts].join('\n    '),
    )
    .replace('<div id="root">', () => `<div id="root" data-page="${page.address}">${html}`)
}

async function buildPages(resolve: UserConfig['resolve']) {
  const shared: InlineConfig = {
    configFile: false,
    logLevel: 'warn',
    root,
    envDir: project,
    publicDir: false,
    resolve,
  }
  const onServer = (await build({
    ...shared,
    plugins: [react(), sectionsLater()],
    // Where the backend is matters only once the page runs.
    define: { 'window.location.origin': '""', 'process.env.NODE_ENV': '"production"' },
    // Whoever starts this build may have loaded the packages already, in their form for development.
    ssr: { noExternal: true },
    build: { write: false, ssr: `${root}/prerender.tsx`, minify: false },
  })) as Rolldown.RolldownOutput
  const parts = chunksOf(onServer.output)
  const modules = parts.flatMap(({ moduleIds }) => moduleIds)
  const { output } = (await build({
    ...shared,
    plugins: [react(), sectionsLater(), stylesOf(modules), tailwindcss(), contentPolicy(), lostImports()],
    build: {
      write: false,
      target: 'es2022',
      cssCodeSplit: false,
      rolldownOptions: { input: `${root}/visitors.html` },
    },
  })) as Rolldown.RolldownOutput

  const template = output.find(({ fileName }) => fileName === 'visitors.html') as Rolldown.OutputAsset
  const files = output
    .filter((file) => file !== template && !file.fileName.endsWith('.css'))
    .map((file) => ({ fileName: file.fileName, source: file.type === 'chunk' ? file.code : file.source }))
  const { pages, unconfirmed } = await drawn(parts)
  for (const [page, html] of pages) {
    files.push({ fileName: page.file, source: finished(page, html, String(template.source), output) })
  }
  return { files, unconfirmed }
}

/**
 * What the public hears of first is a page by itself: finished HTML with its styles, read before any script has come. Its
 * scripts are made of the same components as the application's, and no file is in both: tills keep none of these.
 */
export function visitorPages(): Plugin {
  let resolve: UserConfig['resolve']
  let beginsWithSignIn = false
  return {
    name: 'visitor-pages',
    apply: 'build',
    config: (config) => {
      resolve = config.resolve
    },
    configResolved: ({ env }) => {
      beginsWithSignIn = env.VITE_FIRST_PAGE === 'sign-in'
    },
    generateBundle: {
      order: 'post',
      async handler(_options, bundle) {
        const { files, unconfirmed } = await buildPages(resolve)
        if (unconfirmed.length > 0) {
          const list = unconfirmed.map((about) => `\n  - ${about}`).join('')
          this.info(`The public pages say what nobody has confirmed (src/site/content/claims.ts):${list}`)
        }
        for (const { fileName, source } of files) {
          // Pictures have the same name when they are the same.
          if (fileName in bundle) continue
          // The application itself answers there.
          if (fileName === 'home.html' && beginsWithSignIn) continue
          this.emitFile({ type: 'asset', fileName, source })
          const size = gzipSync(source).length / 1000
          if (fileName.endsWith('.html') && size > LARGEST_KB)
            this.error(`${fileName} has ${Math.round(size)} kB; it may have ${LARGEST_KB}`)
        }
      },
    },
  }
}
