import { basename, join } from 'node:path'
import { z } from 'zod'
import type { Sql } from './db/database'
import * as CENTRE from './functions/app-operations/actions.list'
import { ROUTES } from './functions/customer-app-api/routes'
import type { ServerFunction } from './functions/runtime/define'
import { functionFiles } from './functions/runtime/routes'
import * as ACTIONS from './functions/sync-terminal-data/actions.list'
import type { Client } from './testing'

/*
 * Everything that can be asked of the backend beside its tables, with input that it lets pass. Functions, the actions of
 * a terminal and procedures are found by themselves: whoever adds one needn't add it here.
 */

export interface Request {
  /** A route is what guests ask of `customer-app-api`; the centre is where a company runs its members' app. */
  kind: 'action' | 'centre' | 'function' | 'procedure' | 'route'
  name: string
  schema: Schema
}

interface Schema {
  type?: string | string[]
  format?: string
  const?: unknown
  enum?: unknown[]
  anyOf?: Schema[]
  oneOf?: Schema[]
  items?: Schema
  properties?: Record<string, Schema>
}

const schemaOf = (type: z.ZodType) => z.toJSONSchema(type, { io: 'input', unrepresentable: 'any' }) as Schema

export async function everyRequest(sql: Pick<Sql, 'query'>): Promise<Request[]> {
  // Those with a folder of their own have actions, which are asked one by one, or tests of their own borders.
  const files = [...functionFiles(join(import.meta.dirname, 'functions'))].filter(
    ([, file]) => basename(file) !== 'index.ts',
  )
  const functions = files.map(async ([name, file]): Promise<Request> => {
    const { default: definition } = (await import(file)) as { default: ServerFunction }
    return { kind: 'function', name, schema: schemaOf(definition.input) }
  })
  const actions = Object.entries(ACTIONS).map(
    ([name, { fields }]): Request => ({ kind: 'action', name, schema: schemaOf(fields) }),
  )
  const centre = Object.entries(CENTRE).map(
    ([name, { fields }]): Request => ({ kind: 'centre', name, schema: schemaOf(fields) }),
  )
  const routes = Object.entries(ROUTES).map(
    ([name, { fields }]): Request => ({ kind: 'route', name, schema: schemaOf(fields) }),
  )
  return [...actions, ...centre, ...routes, ...(await Promise.all(functions)), ...(await procedures(sql))]
}

async function procedures(sql: Pick<Sql, 'query'>): Promise<Request[]> {
  const { rows } = await sql.query<{ name: string; args: string[]; types: string[] }>(`
    select proname as name, to_json(proargnames[1:pronargs]) as args,
      (select json_agg(format_type(type, null) order by place) from unnest(proargtypes) with ordinality a (type, place)) as types
    from pg_proc where pronamespace = 'public'::regnamespace and pronargs > 0 and prorettype <> 'trigger'::regtype`)
  const formats: Record<string, string> = {
    uuid: 'uuid',
    date: 'date',
    'timestamp with time zone': 'date-time',
  }
  const schemaFor = (type: string): Schema => {
    if (type === 'boolean') return { type }
    if (type.endsWith('[]')) return { type: 'array', items: schemaFor(type.slice(0, -2)) }
    return /numeric|int/.test(type) ? { type: 'number' } : { type: 'string', format: formats[type] }
  }
  return rows.map(({ name, args, types }) => ({
    kind: 'procedure',
    name,
    schema: { properties: Object.fromEntries(args.map((arg, at) => [arg, schemaFor(types[at]!)])) },
  }))
}

/** What comes back, be it data or a refusal. */
export async function send(client: Client, { kind, name }: Request, body: object): Promise<unknown> {
  if (kind === 'procedure') {
    const { data, error } = await client.rpc(name as never, body as never)
    return error ?? data
  }
  const { data, error } = await (kind === 'route'
    ? askAsGuest(client, name, body)
    : kind === 'action'
      ? client.functions.invoke('sync-terminal-data', { body: { action: name, ...body } })
      : kind === 'centre'
        ? client.functions.invoke('app-operations', { body: { action: name, ...body } })
        : client.functions.invoke(name, { body }))
  if (!(error?.context instanceof Response)) return error ?? data
  const text = await error.context.text()
  return text.startsWith('{') ? JSON.parse(text) : { error: text }
}

function askAsGuest(client: Client, name: string, body: object) {
  const [method, path] = name.split(' ') as ['GET' | 'PATCH' | 'POST', string]
  const { tenant, ...fields } = body as Record<string, string>
  const query = new URLSearchParams({ ...(tenant && { tenant }), ...(method === 'GET' && fields) })
  const address = `customer-app-api/customer/v1${path}?${query}`
  return client.functions.invoke(address, { method, body: method === 'GET' ? undefined : fields })
}

/** "p_branch_id", "branchId" and "branchIds" hold what "branch_id" does. */
const columnOf = (name: string) =>
  name
    .replace(/^p?_/, '')
    .replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
    .replace(/_ids$/, '_id')
    // A company without an app is called by its id.
    .replace(/^tenant$/, 'tenant_id')

const TEXTS: Record<string, string> = {
  date: '2026-12-31',
  'date-time': '2026-12-01T08:00:00.000Z',
  email: 'a@example.com',
}

/** What a field of this name must hold, or the request would end before anybody asks who sent it. */
const BELIEVABLE: Record<string, unknown> = {
  branch_code: 'CPT',
  embedding: Array(128).fill(0),
  mobileNumber: '0825550177',
  metrics: { status: 'healthy' },
  otp_code: '384216',
  phone: '0825550177',
  quantity: 1,
  subtotal: 1,
  table: 'products',
  username: 'cpt-t1',
}

/** Something that the schema lets pass. `turn` chooses where there is a choice. */
export function sample(schema: Schema, idFor: (column: string) => string, turn: number, name = ''): unknown {
  const { format, properties, items } = schema
  const [type] = [schema.type].flat()
  const choices = (schema.anyOf ?? schema.oneOf)?.filter((choice) => choice.type !== 'null')
  if (choices) return sample(choices[turn % choices.length]!, idFor, turn, name)
  if (schema.enum) return schema.enum[turn % schema.enum.length]
  if (schema.const !== undefined) return schema.const
  if (properties) {
    return Object.fromEntries(
      Object.entries(properties).map(([key, value]) => [key, sample(value, idFor, turn, key)]),
    )
  }
  if (name in BELIEVABLE) return BELIEVABLE[name]
  if (type === 'object') return {}
  if (type === 'array') return [sample(items ?? {}, idFor, turn, name)]
  if (type === 'number' || type === 'integer') return 1
  if (type === 'boolean') return turn % 2 === 0
  if (format === 'uuid' || /_id$/.test(columnOf(name))) return idFor(columnOf(name))
  return TEXTS[format ?? ''] ?? '3842'
}
