/*
 * Creates a community post or overwrites the one with the same id, in one statement, and notes it
 * in the trail. Repeating a call therefore leaves one post, though each repeat adds a trail entry.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { noteInTrail } from './trail'

const address = z.url({ protocol: /^https$/, error: 'Links begin with https://' }).nullable()

export default centreAction({
  right: 'manage_patron_app_global',
  fields: z.object({
    post: z.object({
      /** Made by the page: a repeat after a lost answer adds no second post. */
      id: z.uuid(),
      title: z.string().trim().min(1, 'A post needs a title').max(160),
      body: z.string().trim().min(1, 'A post needs a text').max(5000),
      imageUrl: address,
      ctaLabel: z.string().trim().max(60).nullable(),
      ctaUrl: address,
      status: z.enum(['draft', 'scheduled', 'published', 'archived']),
      publishAt: z.iso.datetime().nullable(),
      expiresAt: z.iso.datetime().nullable(),
    }),
  }),
  async run(call) {
    const { sql, scope, fields } = call
    const { id, title, body, imageUrl, ctaLabel, ctaUrl, status, publishAt, expiresAt } = fields.post
    // Without a time such a post would never be shown, since the list treats it as not yet live.
    if (status === 'scheduled' && !publishAt) throw new Refusal('Choose when this post is published.')
    // On a conflict the columns named here are replaced, nulls included, so the page must send the
    // whole post. `created_at` is left alone, and the post keeps its place in the list. The last
    // condition keeps the update to the company's own posts: an id held by another company changes
    // no row and ends in the refusal below.
    const { affected } = await sql.query(
      `insert into internal.community_posts (
         id, customer_id, title, body, image_url, cta_label, cta_url, status, publish_at, expires_at)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10)
       on conflict (id) do update set
         title = excluded.title, body = excluded.body, image_url = excluded.image_url, cta_label = excluded.cta_label,
         cta_url = excluded.cta_url, status = excluded.status, publish_at = excluded.publish_at,
         expires_at = excluded.expires_at
       where community_posts.customer_id = excluded.customer_id`,
      [id, scope.customerId, title, body, imageUrl, ctaLabel, ctaUrl, status, publishAt, expiresAt],
    )
    if (!affected) throw new Refusal('This post is gone.')
    await noteInTrail(call, {
      action: 'community.post_saved',
      entityType: 'community_post',
      entityId: id,
      metadata: { title, status },
    })
    return {}
  },
})
