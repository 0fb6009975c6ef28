import { z } from 'zod'
import type { Sql } from '../../db/database'
import { anywhereIn, pageFields, readPage } from '../app-operations/pages'
import { jsonRows } from '../sync-terminal-data/rows'

/** What the operator sees of everybody who works with the system, in all companies. */

export interface DirectoryUser {
  id: string
  full_name: string
  /** Empty for who signs in by his code alone. */
  email: string
  phone: string
  /** Empty for whoever has none. */
  role: string
  places: { company_id: string; company: string; branch: string | null }[]
  has_account: boolean
  email_confirmed: boolean
  is_blocked: boolean
  /** What matters most of the two. */
  status: 'blocked' | 'pending' | 'verified'
  /** Only a Super Admin changes him. */
  is_protected: boolean
  last_sign_in: string | null
}

export const allUsers = pageFields.extend({
  action: z.literal('get_all_users'),
  sort: z
    .object({ key: z.string(), direction: z.enum(['asc', 'desc']) })
    .default({ key: 'full_name', direction: 'asc' }),
})

/** Whoever was dismissed has no address any more, and floor staff have one that was made up. */
const PEOPLE = `
  select
    person.id, coalesce(full_name, '') as full_name, coalesce(person.phone, '') as phone, coalesce(role, '') as role,
    case when person.email like '%.internal' then '' else person.email end as email, account.id is not null as has_account,
    case when account.id is null then email_confirmed else email_confirmed_at is not null end as email_confirmed,
    blocked_at is not null or coalesce(banned_until > now(), false) as is_blocked, last_sign_in_at as last_sign_in,
    person.id = any ((select access.protected_people())::uuid[]) as is_protected, (
      select coalesce(json_agg(json_build_object(
        'company_id', customers.id, 'company', customers.name, 'branch', branches.name)
        order by customers.name, branches.name nulls first), '[]')
      from user_assignments as place join customers on customers.id = place.customer_id
      left join branches on branches.id = place.branch_id
      where place.user_id = person.id) as places
  from profiles as person
  left join user_roles on user_roles.user_id = person.id
  left join auth.users as account on account.id = person.id
  where person.email is not null`

/** Somebody may be blocked and verified: he is found under both. */
const BY_STATE = `
  ($1::text[] is null or 'blocked' = any ($1) and is_blocked
    or 'verified' = any ($1) and email_confirmed or 'pending' = any ($1) and not email_confirmed)`

/** What the one function answers to all that is asked of it: rows, or a sentence. */
export interface DirectoryReply {
  message?: string
  /** Of what was found, on all pages. */
  total?: number
  users?: DirectoryUser[]
  /** Of all people, whatever the list is narrowed to. */
  counts?: { all: number; pending: number; blocked: number }
  auth_orphans?: Orphan[]
  profile_orphans?: Orphan[]
  logs?: UserAuditEntry[]
}

export async function readUsers(sql: Sql, page: z.output<typeof allUsers>): Promise<DirectoryReply> {
  const states = page.filters.find(({ key }) => key === 'status')?.values ?? null
  const { rows, total } = await readPage<DirectoryUser>(
    sql,
    null,
    {
      rows: `
        select people.*,
          case when is_blocked then 'blocked' when email_confirmed then 'verified' else 'pending' end as status
        from (${PEOPLE}) as people where ${BY_STATE}`,
      params: [states],
      columns: ['full_name', 'email', 'role'],
      search: (wanted) => `
        ${anywhereIn('full_name', 'email')(wanted)} or strpos(phone, ${asStored(wanted)}) > 0 or id in (
          select place.user_id from user_assignments as place join customers on customers.id = place.customer_id
          left join branches on branches.id = place.branch_id
          where strpos(lower(concat_ws(' ', customers.name, branches.name)), ${wanted}) > 0)`,
    },
    { ...page, filters: page.filters.filter(({ key }) => key !== 'status') },
  )
  const [counts] = await jsonRows<NonNullable<DirectoryReply['counts']>>(
    sql,
    `select count(*) as all, count(*) filter (where not email_confirmed) as pending,
       count(*) filter (where is_blocked) as blocked
     from (${PEOPLE}) as people`,
    [],
  )
  return { users: rows, total, counts }
}

/** Numbers are stored as +27..., and typed as people say them: "082 555". */
const asStored = (typed: string) => `nullif(regexp_replace(translate(${typed}, ' ()-', ''), '^0', '+27'), '')`

/** Whom the sign-in service knows and the application doesn't, or the other way round. */
export interface Orphan {
  id: string
  type: 'auth' | 'profile'
  email: string | null
  created_at: string
  last_sign_in: string | null
}

/**
 * An account is made a moment before its profile. Floor staff have a made-up address and never had an account, and whoever
 * was dismissed has neither.
 */
const ORPHANS = `
  select id, 'auth' as type, email, created_at, last_sign_in_at as last_sign_in from auth.users as account
  where created_at < now() - interval '1 day' and not exists (select from profiles where id = account.id)
  union all
  select id, 'profile', email, created_at, null from profiles
  where email not like '%.internal' and not exists (select from auth.users where id = profiles.id)`

export async function findOrphans(sql: Sql): Promise<DirectoryReply> {
  const orphans = await jsonRows<Orphan>(sql, `${ORPHANS} order by created_at, id`, [])
  return {
    total: orphans.length,
    auth_orphans: orphans.filter(({ type }) => type === 'auth'),
    profile_orphans: orphans.filter(({ type }) => type === 'profile'),
  }
}

export async function isOrphan(sql: Sql, id: string, type: Orphan['type']): Promise<boolean> {
  const { rows } = await sql.query(`select from (${ORPHANS}) as orphans where id = $1 and type = $2`, [
    id,
    type,
  ])
  return rows.length > 0
}

export interface UserAuditEntry {
  id: string
  created_at: string
  action: string
  target_user_id: string
  /** As he is called today: nobody is named here any more who was deleted for good. */
  target: string | null
  performer: string | null
  details: Record<string, unknown> | null
}

export const auditLog = pageFields.extend({
  action: z.literal('get_audit_log'),
  userId: z.uuid().nullish(),
})

export async function readAuditLog(
  sql: Sql,
  { userId = null, ...page }: z.output<typeof auditLog>,
): Promise<DirectoryReply> {
  const { rows, total } = await readPage<UserAuditEntry>(
    sql,
    null,
    {
      // Who moved to another company goes on under another id.
      rows: `
        select id, created_at, action_type as action, record_id as target_user_id, new_data as details,
          (select coalesce(email, full_name) from profiles where id = record_id::uuid) as target,
          (select coalesce(full_name, email) from profiles where id = user_id) as performer
        from audit_logs
        where table_name = 'user_directory' and ($1::text is null or record_id = $1 or new_data ->> 'moved_to' = $1)`,
      params: [userId],
      columns: ['created_at', 'action'],
      search: anywhereIn(`concat_ws(' ', replace(action, '_', ' '), target, performer, details)`),
    },
    page,
  )
  return { logs: rows, total }
}
