import { DESKTOP_UPDATE_MANIFEST, findDownloadTarget } from '@/core/shell/downloadTargets'

export const MANIFEST_URL = findDownloadTarget('manifest')!.url

/** What the site publishes about the Windows shell. */
export interface UpdateManifest {
  version: string
  releaseNotes?: string
  publishedAt?: string
}

export interface ManifestCheck {
  manifest: UpdateManifest
  /** It came from the site, and terminals find it there too. */
  isPublished: boolean
  /** When the site has answered, whatever it said. */
  checkedAt?: number
}

const BUILT_IN = { manifest: DESKTOP_UPDATE_MANIFEST, isPublished: false }

/** The copy that is built in stands for a manifest that can't be read: what is installed works without it. */
export async function readManifest(): Promise<ManifestCheck> {
  try {
    const reply = await fetch(MANIFEST_URL, { cache: 'no-store' })
    if (!reply.ok) return { ...BUILT_IN, checkedAt: Date.now() }
    return { manifest: await reply.json(), isPublished: true, checkedAt: Date.now() }
  } catch {
    return BUILT_IN
  }
}

export interface Download {
  url: string
  title: (version: string) => string
  note: string
  bytes: number
}

const DOWNLOADS: readonly Download[] = [
  {
    url: findDownloadTarget('installer')!.url,
    title: (version) => `Tillora Setup installer v${version}`,
    note: 'Recommended — run this EXE directly; installs Program Files + desktop shortcut',
    bytes: 6_498_816,
  },
  {
    url: findDownloadTarget('portable')!.url,
    title: (version) => `Portable build (win32-x64) v${version}`,
    note: 'No installer — unzip and run Tillora.exe directly',
    bytes: 272_552_308,
  },
  {
    url: import.meta.env.VITE_PRINT_BRIDGE_URL || '/downloads/qz-tray-installer.zip',
    title: () => 'QZ Tray + trust certificate',
    note: 'Required for silent thermal / kitchen printing',
    bytes: 103_213_482,
  },
]

/** Hosts answer a path that they don't know with the application's own page. A storage elsewhere must allow the question. */
async function isFile(url: string): Promise<boolean> {
  try {
    const { ok, headers } = await fetch(url, { method: 'HEAD', cache: 'no-store' })
    return ok && !headers.get('content-type')?.startsWith('text/html')
  } catch {
    return false
  }
}

/** What can really be had: a link to nothing would save a page under an installer's name. */
export async function findDownloads(): Promise<Download[]> {
  const found = await Promise.all(DOWNLOADS.map(({ url }) => isFile(url)))
  return DOWNLOADS.filter((_, place) => found[place])
}
