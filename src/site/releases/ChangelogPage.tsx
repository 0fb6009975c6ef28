/*
 * Shows the release notes to visitors and signed-in users alike, with the same list inside two
 * different frames. The page waits for the session, then puts the list either in a plain public
 * frame or in the back office layout, which is loaded only when it is drawn. The list has its own
 * query and its own loading, error and empty states, so the frame stands while the releases are
 * still being read.
 */
import { useQuery } from '@tanstack/react-query'
import { lazy, type ReactNode, Suspense } from 'react'
import { Link } from 'react-router'
import { AppLegalFooter } from '@/auth/AppLegalFooter'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { FULL_LOGO_URL } from '@/core/site/brand'
import { day } from '@/shared/officeText'
import { buttonVariants } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { changelogQuery, releaseVersionLabel } from './releases'

/** Strangers need nothing of the office. */
const BackOfficeLayout = lazy(async () => ({
  default: (await import('@/backoffice/frame/BackOfficeLayout')).BackOfficeLayout,
}))
/**
 * Loaded when the first release with notes is drawn. Until then the list shows the same notes as
 * plain text, so they can be read at once.
 */
const ReleaseNotes = lazy(() => import('./ReleaseNotes'))

/**
 * Both are used twice: by the back office layout and by the list's own header.
 */
const TITLE = "What's New"
const SUBTITLE = 'Product updates and release notes'

export default function ChangelogPage() {
  const { user, loading } = useAuth()
  // Must come before the test for a user: while the session is loading, a signed-in user could be
  // taken for a stranger and see the public frame first.
  if (loading) return <PageSkeleton />
  if (!user) {
    return (
      <PublicFrame>
        <Changelog />
      </PublicFrame>
    )
  }
  // The layout is a lazy component, so it needs this boundary around it while its code is on the
  // way.
  return (
    <Suspense fallback={<PageSkeleton />}>
      <BackOfficeLayout title={TITLE} subtitle={SUBTITLE}>
        <Changelog />
      </BackOfficeLayout>
    </Suspense>
  )
}

function PublicFrame({ children }: { children: ReactNode }) {
  return (
    <div className="flex min-h-dvh flex-col bg-card text-card-foreground">
      <header className="flex h-14 shrink-0 items-center justify-between border-b px-4 lg:px-6">
        <Link to="/" className="focus-ring rounded-sm">
          <img src={FULL_LOGO_URL} alt="Tillora" width={110} height={28} />
        </Link>
        <Link to="/auth" className={buttonVariants({ variant: 'ghost' })}>
          Sign in
        </Link>
      </header>
      <main className="mx-auto flex w-full max-w-3xl grow flex-col gap-3 px-4 py-6">{children}</main>
      <AppLegalFooter />
    </div>
  )
}

function Changelog() {
  // Releases already read win over an error: if a later refetch fails, the list stays and no error
  // is shown. The error and the skeleton both require that there are no releases yet, and an empty
  // list counts as read, so it leads to the empty state.
  const { data: releases, error, refetch } = useQuery(changelogQuery)
  return (
    <>
      <PageHeader title={TITLE} subtitle={<span className="max-sm:hidden">{SUBTITLE}</span>} />
      {!releases && error && <LoadError what="The release notes" error={error} onRetry={refetch} />}
      {!releases && !error && (
        <div role="status" className="grid max-w-3xl gap-8 pt-4">
          <span className="sr-only">Loading release notes...</span>
          {['first', 'second', 'third'].map((place) => (
            <Skeleton key={place} className="h-24" />
          ))}
        </div>
      )}
      {releases?.length === 0 && (
        <EmptyState title="No releases yet" description="Check back soon for product updates." />
      )}
      <div className="max-w-3xl">
        {releases?.map(({ id, version, title, summary, notes, published_at }) => (
          <article key={id} className="grid gap-2 border-hairline border-t py-6 first:border-t-0 first:pt-3">
            <p className="flex items-center gap-3 text-muted-foreground text-xs">
              <Badge variant="outline" className="font-mono">
                {releaseVersionLabel(version)}
              </Badge>
              {published_at && <time dateTime={published_at}>{day(published_at)}</time>}
            </p>
            <h2 className="wrap-anywhere font-semibold text-base">{title}</h2>
            <p className="wrap-anywhere text-muted-foreground">{summary}</p>
            {notes && (
              <Suspense fallback={<p className="wrap-anywhere whitespace-pre-line">{notes}</p>}>
                <ReleaseNotes text={notes} />
              </Suspense>
            )}
          </article>
        ))}
      </div>
    </>
  )
}
