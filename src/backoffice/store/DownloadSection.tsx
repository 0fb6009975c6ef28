import { useQuery } from '@tanstack/react-query'
import { Download as DownloadIcon, RefreshCw } from 'lucide-react'
import { dateTime } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { formatMegabytes } from '@/terminal/device/desktopUpdate'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Section } from '@/ui/page/Section'
import { type Download, findDownloads, MANIFEST_URL, readManifest } from './desktopDownloads'

/** What a new Windows till needs, and which version is out. */
export function DownloadSection() {
  const { data, isFetching, refetch } = useQuery({
    queryKey: ['desktop-downloads'],
    queryFn: async () => {
      const [check, downloads] = await Promise.all([readManifest(), findDownloads()])
      return { ...check, downloads }
    },
    refetchOnWindowFocus: false,
  })
  if (!data) return null
  const { manifest, isPublished, checkedAt, downloads } = data
  return (
    <Section
      title="Windows App"
      note={`v${manifest.version}`}
      action={
        <Button variant="outline" size="sm" disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} /> Check
        </Button>
      }
    >
      <ul className="divide-y divide-hairline border-y">
        {downloads.map((download) => (
          <DownloadRow key={download.url} download={download} version={manifest.version} />
        ))}
        {downloads.length === 0 && <li className="py-3 text-muted-foreground">No download is published.</li>}
      </ul>
      <div className="mt-2 grid gap-1 text-muted-foreground text-xs">
        {manifest.releaseNotes && <p>Release notes: {manifest.releaseNotes}</p>}
        <p className="flex flex-wrap gap-x-4 tabular-nums">
          {manifest.publishedAt && <span>Published {dateTime(manifest.publishedAt)}</span>}
          {checkedAt && <span>Manifest checked {sastTimeString(checkedAt)}</span>}
          {isPublished && (
            <a href={MANIFEST_URL} target="_blank" rel="noreferrer" className="underline underline-offset-4">
              update manifest
            </a>
          )}
        </p>
        {isPublished && (
          <p>
            Installed terminals auto-update every 4 hours from the manifest above. Run "Check for updates"
            from the Tillora tray menu to pull immediately.
          </p>
        )}
      </div>
    </Section>
  )
}

function DownloadRow({ download, version }: { download: Download; version: string }) {
  const { url, title, note, bytes } = download
  return (
    <li>
      <a href={url} download className="focus-ring -mx-3 flex items-center gap-4 px-3 py-2 hover:bg-muted">
        <span className="min-w-0 grow">
          <span className="block font-medium">{title(version)}</span>
          <span className="block text-muted-foreground text-xs">{note}</span>
        </span>
        <span className="text-muted-foreground tabular-nums max-sm:hidden">{formatMegabytes(bytes)}</span>
        <DownloadIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      </a>
    </li>
  )
}
