/*
 * Lists all releases for those who write them and lets them create, edit, publish and delete. The
 * editor holds which release is open in the form dialog, while one hook holds the two saving
 * actions and hands them to the rows. Publishing and deleting first ask for confirmation, and then
 * name the same release queries for refreshing as the dialog does, so that the list follows the
 * change.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { deleteRow } from '@/core/writes'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { ReleaseForm } from './ReleaseForm'
import {
  allReleasesQuery,
  isAnnounced,
  publishRelease,
  RELEASE_QUERIES,
  type Release,
  releaseVersionLabel,
} from './releases'

export function ReleaseEditor() {
  const { data: releases, error, refetch } = useQuery(allReleasesQuery)
  // Three cases in one value: null is a closed dialog, 'new' an empty form, and a release the one
  // being edited. The form is mounted only while something is open, so it starts afresh after
  // closing. It keeps the release as it was when clicked, even if the list is read again
  // meanwhile.
  const [opened, open] = useState<Release | 'new' | null>(null)
  // One set of actions serves all rows, so they share a single busy state.
  const actions = { ...useReleaseActions(), onEdit: open }
  return (
    <>
      <PageHeader
        title="Releases"
        subtitle={
          <span className="max-lg:hidden">
            Publish a new version note — every active user gets an in-app notification linking to the
            changelog.
          </span>
        }
        actions={
          <Button onClick={() => open('new')}>
            <Plus /> New Release
          </Button>
        }
      />
      <Section
        title="All Releases"
        note="Drafts are private. Publishing fires notifications to all users."
        className="mt-3"
      >
        {!releases && error && <LoadError what="The releases" error={error} onRetry={refetch} />}
        {!releases && !error && (
          <div role="status" className="grid gap-3">
            <span className="sr-only">Loading releases...</span>
            {['first', 'second', 'third'].map((place) => (
              <Skeleton key={place} className="h-20" />
            ))}
          </div>
        )}
        {releases?.length === 0 && (
          <EmptyState
            title="No releases yet"
            description={'Click "New Release" to publish your first update.'}
          />
        )}
        {releases && releases.length > 0 && (
          <ul className="border-y">
            {releases.map((release) => (
              <ReleaseRow key={release.id} release={release} {...actions} />
            ))}
          </ul>
        )}
      </Section>
      <FormDialog
        open={opened !== null}
        onClose={() => open(null)}
        refresh={RELEASE_QUERIES}
        className="sm:max-w-2xl"
      >
        {opened && <ReleaseForm release={opened === 'new' ? undefined : opened} />}
      </FormDialog>
    </>
  )
}

/**
 * What a row can ask for. Editing is kept apart from the rest, since it only opens the dialog and
 * saves nothing by itself.
 */
interface ReleaseActions {
  isBusy: boolean
  onPublish: (release: Release) => void
  onDelete: (release: Release) => void
  onEdit: (release: Release) => void
}

/**
 * Leaves out editing, because the opened release is state of the editor, which adds that action
 * itself.
 */
function useReleaseActions(): Omit<ReleaseActions, 'onEdit'> {
  const publishing = useSave(publishRelease, {
    // Whether people are notified depends on an earlier announcement, not on the draft state, so
    // the message uses the same test as the question asked before publishing. A release announced
    // once and now a draft again gives just 'Published'.
    success: (_, release) => (isAnnounced(release) ? 'Published' : 'Published — notifications sent'),
    refresh: RELEASE_QUERIES,
  })
  const deletion = useSave(({ id }: Release) => deleteRow('releases', id), {
    success: 'Deleted',
    refresh: RELEASE_QUERIES,
  })
  // Either save in progress disables the publish and delete buttons of every row, not only of the
  // one clicked. Edit buttons stay usable.
  return {
    isBusy: publishing.isPending || deletion.isPending,
    async onPublish(release) {
      const agreed = await confirm({
        title: `Publish v${release.version}?`,
        consequence: isAnnounced(release)
          ? 'It was published before, so nobody is notified again.'
          : 'Every active user will receive an in-app notification.',
        action: 'Publish',
      })
      // The save starts only after a yes; otherwise nothing has been changed and nothing needs
      // undoing.
      if (agreed) publishing.mutate(release)
    },
    async onDelete(release) {
      // The warning differs by state: a published release vanishes from the changelog but its sent
      // notifications remain, while a draft has nothing left elsewhere.
      const agreed = await confirm({
        title: `Delete release v${release.version}?`,
        consequence: release.is_published
          ? 'It disappears from the changelog. Notifications that were sent stay.'
          : 'This draft is gone for good.',
        action: 'Delete',
        destructive: true,
      })
      if (agreed) deletion.mutate(release)
    },
  }
}

function ReleaseRow({ release, isBusy, onPublish, onEdit, onDelete }: ReleaseActions & { release: Release }) {
  // State and date are shown independently: a draft that still has a publishing date shows both
  // 'Draft' and that date. The publish button follows the state alone.
  const { version, title, summary, is_published: isPublished, published_at: publishedAt } = release
  // Also used in the buttons' accessible names, so that the same icons in different rows can be
  // told apart by a screen reader.
  const label = releaseVersionLabel(version)
  return (
    <li className="flex flex-wrap items-start gap-x-4 gap-y-2 border-hairline border-t py-3 first:border-t-0">
      <div className="grid min-w-60 grow basis-0 gap-1">
        <p className="flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground text-xs">
          <Badge variant="outline" className="font-mono">
            {label}
          </Badge>
          <span>{isPublished ? 'Published' : 'Draft'}</span>
          {publishedAt && <time dateTime={publishedAt}>{dateTime(publishedAt)}</time>}
        </p>
        <h3 className="wrap-anywhere font-medium">{title}</h3>
        <p className="wrap-anywhere line-clamp-2 text-muted-foreground">{summary}</p>
      </div>
      <div className="flex items-center gap-1">
        {!isPublished && (
          <Button
            variant="outline"
            size="sm"
            aria-label={`Publish ${label}`}
            disabled={isBusy}
            onClick={() => onPublish(release)}
          >
            Publish
          </Button>
        )}
        <Button variant="ghost" size="icon" aria-label={`Edit ${label}`} onClick={() => onEdit(release)}>
          <Pencil />
        </Button>
        <Button
          variant="ghost"
          size="icon"
          aria-label={`Delete ${label}`}
          disabled={isBusy}
          onClick={() => onDelete(release)}
        >
          <Trash2 />
        </Button>
      </div>
    </li>
  )
}
