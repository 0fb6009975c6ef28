/*
 * Looks up the word in the address among the known downloads and sends the browser to the file it
 * finds. While that happens the page names the file and offers the same address as a link, in case
 * the browser doesn't start by itself. An unknown word starts nothing and gets a list of addresses
 * to try.
 */
import { useEffect } from 'react'
import { Link, useParams } from 'react-router'
import { PageHeading } from '@/ui/page/PageHeading'
import { findDownloadTarget } from '../shell/downloadTargets'

/** Turns a short link, as it is read out over the phone, into the file. */
export default function DownloadPage() {
  // An address without the word means the installer.
  const { which = 'installer' } = useParams()
  const target = findDownloadTarget(which)

  useEffect(() => {
    // Replacing keeps this page out of the history, so going back doesn't start the download
    // again.
    if (target) window.location.replace(target.url)
  }, [target])

  return (
    <main className="grid min-h-dvh place-content-center justify-items-center gap-2 p-6 text-center">
      {target ? (
        <>
          <PageHeading className="font-heading font-semibold text-2xl">Starting download…</PageHeading>
          <p>{target.label}</p>
          <p className="text-muted-foreground">
            If it doesn't start,{' '}
            {/* biome-ignore lint/a11y/noAmbiguousAnchorText: the sentence says what for */}
            <a href={target.url} className="text-primary underline underline-offset-4">
              click here
            </a>
            .
          </p>
        </>
      ) : (
        <>
          <PageHeading className="font-heading font-semibold text-2xl">Download not found</PageHeading>
          <p className="max-w-md text-balance text-muted-foreground">
            Unknown download: "{which}". Try /download/installer, /download/portable, or /download/manifest.
          </p>
          <Link to="/dashboard" className="text-primary underline underline-offset-4">
            Back to dashboard
          </Link>
        </>
      )}
    </main>
  )
}
