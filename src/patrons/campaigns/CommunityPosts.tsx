import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { centreKey, invokeAppOperations } from '../app/appOperations'
import type { CentreProps } from '../app/centreSections'
import { type CommunityPost, editedPost, POST_STATES, postSchema, savePost } from './posts'

const COLUMNS: DataColumn<CommunityPost>[] = [
  { key: 'title', header: 'Title', searchable: true },
  { key: 'body', header: 'Text', searchable: true, sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'status',
    header: 'Status',
    width: 112,
    cell: ({ status, isLive }) => (
      <State>{isLive ? 'Live in app' : POST_STATES.find(({ value }) => value === status)?.label}</State>
    ),
  },
  {
    key: 'publish_at',
    header: 'Publish',
    width: 148,
    hideOnPhone: true,
    cell: ({ publish_at }) => (publish_at ? dateTime(publish_at) : '—'),
  },
  {
    key: 'expires_at',
    header: 'Expires',
    width: 148,
    hideOnPhone: true,
    cell: ({ expires_at }) => (expires_at ? dateTime(expires_at) : '—'),
  },
  {
    key: 'branch_ids',
    header: 'For',
    width: 120,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ branch_ids }) => (branch_ids.length ? `${branch_ids.length} branch target(s)` : 'all branches'),
  },
]

const REFRESHED = ['app-operations']

/** What members read in their app: openings, offers and news. */
export default function CommunityPosts({ customerId, overview }: CentreProps) {
  const { data, error, refetch } = useQuery({
    queryKey: centreKey('community_list', customerId),
    queryFn: () => invokeAppOperations('community_list', customerId, {}),
  })
  const [edited, setEdited] = useState<CommunityPost | 'new' | null>(null)
  const moving = useSave(
    ({ id, status }: { id: string; status: 'published' | 'archived' }) =>
      invokeAppOperations('community_set_status', customerId, { postId: id, status }),
    { failure: 'Status change failed', refresh: REFRESHED },
  )
  return (
    <>
      <DataTable
        named
        label="Community posts"
        note={`Store openings, offers and news for the mobile app's Community feed. ${
          overview.capabilities.community
            ? 'The community feed is live for this organisation.'
            : 'The community feature flag is currently OFF — nothing is delivered to the app yet.'
        }`}
        actions={
          <Button size="sm" onClick={() => setEdited('new')}>
            <Plus /> New post
          </Button>
        }
        fill
        columns={COLUMNS}
        rows={data?.posts}
        error={error}
        onRetry={refetch}
        onRowClick={setEdited}
        rowMenu={({ id, status }) => [
          status !== 'published' && {
            label: 'Publish',
            onSelect: () => moving.mutate({ id, status: 'published' }),
          },
          status !== 'archived' && {
            label: 'Archive',
            onSelect: () => moving.mutate({ id, status: 'archived' }),
          },
        ]}
        empty={{
          title: 'No community posts yet.',
          action: { label: 'New post', onClick: () => setEdited('new') },
        }}
      />
      <FormDialog open={edited !== null} onClose={() => setEdited(null)} refresh={REFRESHED}>
        <PostForm customerId={customerId} post={edited === 'new' ? null : edited} />
      </FormDialog>
    </>
  )
}

function PostForm({ customerId, post }: { customerId: string; post: CommunityPost | null }) {
  const form = useRecordForm({
    schema: postSchema,
    record: post ? editedPost(post) : { status: 'draft' as const },
    save: savePost(customerId),
    success: 'Post saved',
    failure: 'Could not save post',
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={post ? 'Edit post' : 'New community post'}
      subtitle="Only published, in-window posts are returned to the app."
      saveLabel="Save post"
    >
      <FormField control={control} name="title" label="Title" required>
        {(field) => <Input {...field} maxLength={160} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="body" label="Body" required>
        {(field) => <Textarea {...field} rows={5} maxLength={5000} />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="image_url" label="Banner image URL (approved assets only)">
          {(field) => <Input {...field} type="url" placeholder="https://" />}
        </FormField>
        <FormField control={control} name="status" label="Status">
          {(field) => <Select {...field} options={POST_STATES} />}
        </FormField>
        <FormField control={control} name="cta_label" label="CTA label">
          {(field) => <Input {...field} maxLength={60} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="cta_url" label="CTA link">
          {(field) => <Input {...field} type="url" placeholder="https://" />}
        </FormField>
        <FormField control={control} name="publish_at" label="Publish at">
          {(field) => <Input {...field} type="datetime-local" />}
        </FormField>
        <FormField control={control} name="expires_at" label="Expires at">
          {(field) => <Input {...field} type="datetime-local" />}
        </FormField>
      </div>
    </RecordForm>
  )
}
