/*
 * Joins a parsed request with the catalogue and picks the statement that answers it. `prepare`
 * first settles whether the reply has a body, then branches: calls go to `prepareCall`, where the
 * names of the arguments choose the procedure, and other requests look up their relation before
 * the method decides. The statement is written here but not run. `answersRows` travels with it for
 * the later check of the answer.
 */
import type { Catalogue, Relation } from './catalogue/catalogue'
import { chooseProcedure } from './catalogue/procedures'
import { closest, refuse, UnknownName } from './errors'
import { parseJson, parsePayload } from './parser/body'
import type { RestRequest } from './parser/request'
import type { SelectItem } from './parser/selectList'
import {
  callStatement,
  deleteStatement,
  insertStatement,
  readStatement,
  type Statement,
  updateStatement,
  type Wishes,
} from './writer/statements'

export interface Prepared {
  statement: Statement
  /** Whether the reply is a list of rows, which may be asked to hold exactly one. */
  answersRows: boolean
}

/** Writes the one statement that answers a request. */
export function prepare(request: RestRequest, catalogue: Catalogue, maxRows: number): Prepared {
  const { method, query, preferences, format } = request
  const wishes: Wishes = { catalogue, maxRows, query, preferences, format, withBody: sendsBody(request) }
  if (request.isCall) return prepareCall(request, wishes)

  const relation = findRelation(catalogue, request.target)
  const answersRows = wishes.withBody
  switch (method) {
    case 'GET':
    case 'HEAD':
      return { statement: readStatement(relation, wishes), answersRows }
    case 'POST': {
      const payload = parsePayload(request.body)
      if (preferences.returns !== 'headers-only') {
        return { statement: insertStatement(relation, payload, wishes), answersRows }
      }
      // The reply's headers name the new row by its key.
      const key = relation.primaryKey.map(
        (column): SelectItem => ({ kind: 'column', path: { column, steps: [], asText: false } }),
      )
      // `headers-only` leaves `withBody` false, yet the key must come back from the insert, so it
      // is switched on for this statement, with the key as the sole selection. `answersRows` stays
      // false, because the reply doesn't send these rows as its body.
      const keyOnly = { ...wishes, withBody: true, query: { ...query, select: key } }
      return { statement: insertStatement(relation, payload, keyOnly), answersRows: false }
    }
    case 'PATCH':
      requireFilter(request, 'UPDATE')
      return { statement: updateStatement(relation, parsePayload(request.body), wishes), answersRows }
    case 'DELETE':
      requireFilter(request, 'DELETE')
      return { statement: deleteStatement(relation, wishes), answersRows }
  }
}

function sendsBody({ method, isCall, preferences }: RestRequest): boolean {
  // HEAD is tested first, so that a call by HEAD has no body either.
  if (method === 'HEAD') return false
  if (isCall) return !preferences.applied.includes('return=minimal')
  return method === 'GET' || preferences.returns === 'representation'
}

function prepareCall(request: RestRequest, wishes: Wishes): Prepared {
  const { method, query, target } = request
  const isPost = method === 'POST'
  // An empty POST body counts as `{}`, a call without arguments, and the other methods start from
  // `{}` as well, so both pass the check for one row.
  const payload = parsePayload(isPost ? request.body || '{}' : '{}')
  if (payload.rows.length !== 1) {
    throw refuse(400, { code: 'PGRST102', message: 'A procedure takes one object' })
  }
  const given = isPost ? Object.keys(payload.rows[0] ?? {}) : query.args.map(([name]) => name)
  const procedure = chooseProcedure(wishes.catalogue, target, given)
  let json = payload.json
  if (!isPost) {
    const isJson = (name: string) =>
      procedure.args.some((arg) => arg.name === name && /^jsonb?$/.test(arg.type))
    // An address carries text. `data={"a":1}` for a `jsonb` argument becomes an object here, while
    // `a=1` for an integer stays the string "1". A name given twice keeps its last value.
    const args = query.args.map(([name, value]) => [name, isJson(name) ? parseJson(value) : value])
    json = JSON.stringify([Object.fromEntries(args)])
  }
  return {
    statement: callStatement(procedure, json, given, wishes),
    answersRows: procedure.returns === 'row' && procedure.many,
  }
}

function findRelation(catalogue: Catalogue, name: string): Relation {
  const relation = catalogue.relations.get(name)
  if (relation) return relation
  const near = closest(name, catalogue.relations.keys())
  throw new UnknownName(404, {
    code: 'PGRST205',
    message: `Could not find the table 'public.${name}' in the schema cache`,
    hint: near && `Perhaps you meant the table 'public.${near}'`,
  })
}

/** The hosted service refuses to change a whole table by a forgotten filter, with this code and text. */
function requireFilter({ query, preferences }: RestRequest, verb: string): void {
  const { conditions, limit, offset } = query.scope
  if (conditions.length === 0) {
    throw refuse(400, { code: '21000', message: `${verb} requires a WHERE clause` })
  }
  // With `representation` a limit is let through, since there are returned rows for it to choose
  // among. A limit also doesn't count as a filter: the check above has already asked for a
  // condition.
  if ((limit !== undefined || offset > 0) && preferences.returns !== 'representation') {
    throw refuse(400, {
      code: 'PGRST100',
      message: `limit and offset choose among returned rows; they don't narrow what ${verb} changes`,
    })
  }
}
