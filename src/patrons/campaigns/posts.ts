import { momentOf, typedOf } from '@/shared/typedMoment'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { type CentreReply, invokeAppOperations } from '../app/appOperations'

export type CommunityPost = CentreReply<'community_list'>['posts'][number]

export const POST_STATES = [
  { value: 'draft', label: 'Draft' },
  { value: 'scheduled', label: 'Scheduled' },
  { value: 'published', label: 'Published' },
  { value: 'archived', label: 'Archived' },
] as const

const link = z.string().check(z.trim(), z.regex(/^(https:\/\/\S+)?$/, 'Links begin with https://'))

export const postSchema = z.object({
  title: z.string().check(z.trim(), z.minLength(1, 'Enter a title'), z.maxLength(160)),
  body: z.string().check(z.trim(), z.minLength(1, 'Enter a text'), z.maxLength(5000)),
  image_url: link,
  status: z.enum(['draft', 'scheduled', 'published', 'archived']),
  cta_label: z.string().check(z.trim(), z.maxLength(60)),
  cta_url: link,
  publish_at: z.string(),
  expires_at: z.string(),
})

/** A post as its form shows it: the times by the clock on the wall. */
export const editedPost = (post: CommunityPost) => ({
  ...post,
  publish_at: post.publish_at && typedOf(post.publish_at),
  expires_at: post.expires_at && typedOf(post.expires_at),
})

const momentOrNull = (typed: string) => (typed ? momentOf(typed) : null)

export const savePost =
  (customerId: string) =>
  ({ id, values }: RecordChange<z.output<typeof postSchema>>) =>
    invokeAppOperations('community_save', customerId, {
      post: {
        id,
        title: values.title,
        body: values.body,
        imageUrl: values.image_url || null,
        ctaLabel: values.cta_label || null,
        ctaUrl: values.cta_url || null,
        status: values.status,
        publishAt: momentOrNull(values.publish_at),
        expiresAt: momentOrNull(values.expires_at),
      },
    })
