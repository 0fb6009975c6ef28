import { centreAction } from './action'
import { pageFields, readPage } from './pages'

interface TrailEntry {
  id: string
  created_at: string
  action_type: string
  actor_type: string
  actor_id: string | null
  /** His name or, without one, his address. */
  actor: string | null
  entity_type: string
  entity_id: string | null
  metadata: Record<string, unknown>
}

/** Who did what with members. */
export default centreAction({
  right: 'manage_patron_app_global',
  fields: pageFields,
  async run({ sql, scope, fields }) {
    const { rows, total } = await readPage<TrailEntry>(
      sql,
      scope,
      {
        rows: `select trail.id, trail.created_at, action_type, actor_type, actor_id, coalesce(full_name, email) as actor,
            entity_type, entity_id, metadata
          from internal.app_trail as trail left join profiles on profiles.id = actor_id
          where trail.customer_id = $1`,
        columns: ['created_at', 'action_type'],
        // Anything in an entry may be what somebody looks for.
        search: (wanted) => `strpos(lower(to_jsonb(list)::text), ${wanted}) > 0`,
      },
      fields,
    )
    return { entries: rows, total }
  },
})
