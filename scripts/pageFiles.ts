import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { build, type Plugin, type Rolldown, type UserConfig } from 'vite'

/** The pages that people wait for, by address. */
const PAGES = {
  '/auth': 'auth/AuthPage.tsx',
  '/terminal-login': 'terminal/signin/TerminalLoginRoute.tsx',
  '/pos': 'pos/till/POSRoute.tsx',
  '/dashboard': 'backoffice/dashboard/DashboardPage.tsx',
}
const ADDRESSES = Object.keys(PAGES)

/** What a page fetches by itself as soon as it has been drawn, and its address. */
const LATER = { page: '/pos', name: 'open-till', module: 'pos/till/OpenTill.tsx' }

/**
 * They come by themselves a moment after `/auth`. For a single icon that stands in the dashboard's files as well, everybody
 * would load the dashboard before signing in.
 */
const SOON = ['auth/OtherWaysIn.tsx', 'core/consent/ConsentCard.tsx']

/** As large as a whole page each, and used by few people: whoever draws or prints a report waits for them, nobody else. */
const ON_DEMAND = /\/node_modules\/(recharts|jspdf|jspdf-autotable)\//

/** Its small parts come with every page, and don't run without the large one. */
const QUERIES = /\/node_modules\/@tanstack\/(react-query|query-core)\//

const OFFICE_FRAME = 'backoffice/frame/BackOfficeLayout.tsx'

/** Visitors get these as finished HTML, with files of their own (`visitorPages.ts`). */
const FINISHED = /\/src\/site\/(landing|enterprise|tour)\//

const COMMON = 'always'

type Chunks = Map<string, Rolldown.OutputChunk>

const source = (path: string) => fileURLToPath(new URL(`../src/${path}`, import.meta.url))
const pageModule = (address: string) => source(PAGES[address as keyof typeof PAGES])

const chunksIn = (output: Iterable<Rolldown.OutputChunk | Rolldown.OutputAsset>): Chunks =>
  new Map([...output].flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])))

/** A file with all that it can't run without. */
export function closureOf(chunks: Chunks, start: Rolldown.OutputChunk): Set<Rolldown.OutputChunk> {
  const found = new Set([start])
  for (const { imports } of found)
    for (const name of imports) if (chunks.has(name)) found.add(chunks.get(name)!)
  return found
}

/** What a module needs besides the files that are there already. */
function beyond(chunks: Chunks, module: string, known: Set<Rolldown.OutputChunk>): Rolldown.OutputChunk[] {
  const start = [...chunks.values()].find(({ moduleIds }) => moduleIds.includes(module))
  return start ? [...closureOf(chunks, start)].filter((chunk) => !known.has(chunk)) : []
}

/** What every page loads, and what each loads on top of that. */
function divide(chunks: Chunks) {
  const all = [...chunks.values()]
  const always = closureOf(chunks, all.find(({ isEntry }) => isEntry)!)
  const ofPages = new Map(ADDRESSES.map((address) => [address, beyond(chunks, pageModule(address), always)]))
  const later = beyond(chunks, source(LATER.module), new Set([...always, ...ofPages.get(LATER.page)!]))
  return { always: [...always], ofPages, later }
}

/** All that is there before a page of this address shows anything of its own. */
export function alwaysLoaded(chunks: Chunks, address: string): Set<Rolldown.OutputChunk> {
  const { always, ofPages } = divide(chunks)
  return new Set([...always, ...(ofPages.get(address) ?? [])])
}

/** All that the sign-in page loads before anybody touches it. */
export function loadedBySignIn(chunks: Chunks): Set<Rolldown.OutputChunk> {
  const loaded = alwaysLoaded(chunks, '/auth')
  return new Set([...loaded, ...SOON.flatMap((part) => beyond(chunks, source(part), loaded))])
}

const modulesOf = (chunks: Rolldown.OutputChunk[]) => chunks.flatMap(({ moduleIds }) => moduleIds)

/** An icon, a badge, a helper. */
const SMALL_PART_LENGTH = 4000

/**
 * Guests and visitors open the pages in `src/site` on their phones. For a single icon that stands in the till's files as well,
 * they would wait for the whole till. Such parts are so small that they come with every page.
 */
function smallPartsOfSite(chunks: Chunks, always: Rolldown.OutputChunk[]): string[] {
  const ofSite = [...chunks.values()]
    .filter(({ facadeModuleId }) => facadeModuleId?.startsWith(source('site/')))
    .filter(({ facadeModuleId }) => !FINISHED.test(facadeModuleId!))
    .map((page) => [...closureOf(chunks, page)])
    // Operators write there in the office's own frame, which doesn't run without the office's files.
    .filter((files) => !modulesOf(files).includes(source(OFFICE_FRAME)))
  const files = new Set(ofSite.flat())
  return [...files]
    .filter((file) => !always.includes(file))
    .flatMap(({ modules }) => Object.entries(modules))
    .flatMap(([id, { renderedLength }]) => (renderedLength < SMALL_PART_LENGTH ? [id] : []))
}

/** Notes which files begin a page of the back office. */
function officePages(found: Set<string>): Plugin {
  return {
    name: 'office-pages',
    generateBundle(_options, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type === 'chunk' && isOfficePage(this, file)) found.add(file.fileName)
      }
    },
  }
}

/** Whether a file is loaded when a page of the back office is opened. */
export const isOfficePage = (
  build: Pick<Rolldown.PluginContext, 'getModuleInfo'>,
  { isDynamicEntry, facadeModuleId }: Rolldown.OutputChunk,
): boolean =>
  isDynamicEntry &&
  build.getModuleInfo(facadeModuleId!)?.dynamicImporters.some((id) => id.endsWith('.page.ts')) === true

/** Each module's file, worked out from how the bundler divides the application by itself. */
async function fileNames({ root, resolve }: UserConfig): Promise<Map<string, string>> {
  const pagesOfOffice = new Set<string>()
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    root,
    resolve,
    plugins: [
      { name: 'without-styles', enforce: 'pre', load: (id) => (/\.css$/.test(id) ? '' : null) },
      officePages(pagesOfOffice),
    ],
    build: { write: false, minify: false, modulePreload: false, target: 'es2022' },
  })) as Rolldown.RolldownOutput
  const chunks = chunksIn(output)
  const { always, ofPages, later } = divide(chunks)
  const ofOffice = new Set(
    [...pagesOfOffice].flatMap((name) => modulesOf([...closureOf(chunks, chunks.get(name)!)])),
  )
  const neededBy = new Map<string, string[]>()
  for (const [address, chunks] of ofPages) {
    for (const id of modulesOf(chunks)) {
      neededBy.set(id, [...(neededBy.get(id) ?? []), address.slice(1)])
    }
  }
  // Each file costs a slow till some 10 ms, whatever its size: what a terminal's sign-in shares with others is one.
  const nameFor = (pages: string[]) => {
    if (pages.length === 1) return `for-${pages[0]}`
    if (pages.includes('auth')) return COMMON
    return pages.includes('terminal-login') ? 'for-terminals' : `for-${pages.join('-')}`
  }
  const nameForLater = (id: string) => {
    const [first, ...others] = neededBy.get(id) ?? []
    // Else a page that shares one icon with the till would load the whole till.
    if (!first) return ofOffice.has(id) ? `for-${LATER.name}-office` : `for-${LATER.name}`
    // The dashboard's share is large. The others' is too little for files of its own.
    if (first === 'dashboard') return `for-dashboard-${LATER.name}`
    return nameFor([first, LATER.page.slice(1), ...others])
  }
  const names = new Map([
    ...modulesOf(always).map((id) => [id, COMMON] as const),
    ...[...neededBy].map(([id, pages]) => [id, nameFor(pages)] as const),
    ...modulesOf(later).map((id) => [id, nameForLater(id)] as const),
  ])
  const soon = SOON.flatMap((part) => beyond(chunks, source(part), new Set(always)))
  const ofSoon = modulesOf(soon).filter((id) => names.get(id) !== 'for-auth')
  for (const id of [...smallPartsOfSite(chunks, always), ...ofSoon]) if (names.has(id)) names.set(id, COMMON)
  for (const id of names.keys()) if (QUERIES.test(id)) names.set(id, COMMON)
  const early = [...names.keys()].find((id) => ON_DEMAND.test(id))
  if (early) throw new Error(`Import it only when it is needed: a first page would wait for ${early}`)
  return names
}

/**
 * Asked for as scripts and not as modules, for only then do browsers take the compiled code that they kept from the
 * last time.
 */
const askForFiles = (always: string[], ofPages: Record<string, string[]>) => `<script>
      {
        const { hash, pathname } = location
        const page = hash.startsWith('#/') ? hash.slice(1).split('?')[0] : pathname
        const files = ${JSON.stringify(ofPages)}
        for (const href of [...${JSON.stringify(always)}, ...(files[page] ?? [])]) {
          const link = document.createElement('link')
          document.head.append(Object.assign(link, { rel: 'preload', as: 'script', crossOrigin: '', href }))
        }
      }
    </script>`

/**
 * By itself the bundler makes a file of whatever the same places share: a till would wait for more than eighty, one
 * after the other. Here each page gets a handful, none of them with what only other pages need, and asks for them all
 * as soon as its address is known.
 */
export function pageFiles(): Plugin {
  return {
    name: 'page-files',
    apply: 'build',
    async config(config) {
      const parts = [LATER.module, ...SOON].map(source)
      const moved = [...ADDRESSES.map(pageModule), ...parts].filter((file) => !existsSync(file))
      if (moved.length > 0) throw new Error(`The build looks for these pages in vain: ${moved.join(', ')}`)
      const names = await fileNames(config)
      const groups: Rolldown.CodeSplittingGroup[] = [{ name: (id) => names.get(id), debugName: 'pages' }]
      return {
        build: {
          rolldownOptions: { output: { codeSplitting: { includeDependenciesRecursively: false, groups } } },
          modulePreload: {
            resolveDependencies: (_file, files, { hostType }) => (hostType === 'html' ? [] : files),
          },
        },
      }
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle }) {
        const { always, ofPages, later } = divide(chunksIn(Object.values(bundle!)))
        const namesOf = (files: Rolldown.OutputChunk[]) => files.map(({ fileName }) => `/${fileName}`)
        ofPages.get(LATER.page)!.push(...later)
        const pages = Object.fromEntries([...ofPages].map(([address, files]) => [address, namesOf(files)]))
        const script = askForFiles(namesOf(always), pages)
        return html.replace('</title>', `</title>\n    ${script}`)
      },
    },
  }
}
