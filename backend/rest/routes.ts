import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { routePath } from 'hono/route'
import { type BackendContext, HttpError } from '../context'
import { ANONYMOUS, actAs, type Caller } from '../identity'
import { openCatalogue } from './catalogue/catalogueKeeper'
import { asHttpError, refuse } from './errors'
import { readRequest } from './parser/request'
import { prepare } from './prepare'
import { checkAnswer, toResponse } from './reply'
import type { Answer } from './writer/statements'

/** The hosted service cuts off at the same number, so that nobody comes to rely on longer replies. */
const MAX_ROWS = 1000
const MAX_BODY_BYTES = 10 * 1024 * 1024

/**
 * The table and procedure dialect of the hosted service, over whatever tables the database holds.
 *
 * `parser` reads a request into a tree, `catalogue` says what the database holds, `prepare` brings the two
 * together, `writer` turns the tree into one statement, and `reply` its answer into a response.
 */
export function restRoutes(context: BackendContext): Hono {
  const maxRows = Number(context.setting('REST_MAX_ROWS') ?? MAX_ROWS)
  const catalogue = openCatalogue(context.db)

  async function answer(raw: Request, target: string, isCall = false): Promise<Response> {
    const caller = await callerOf(context, raw)
    try {
      const request = await readRequest(raw, target, isCall)
      return await catalogue.use(async (known) => {
        const prepared = prepare(request, known, maxRows)
        const { text, parameters } = prepared.statement
        const row = await context.db.transaction(async (sql) => {
          await actAs(sql, caller)
          if (isCall && request.method !== 'POST') {
            // A link or a prefetch must not change anything.
            await sql.query(`select set_config('transaction_read_only', 'on', true)`)
          }
          const found = (await sql.query<Answer>(text, parameters)).rows[0]!
          checkAnswer(request, prepared, found)
          return found
        })
        return toResponse(request, row)
      })
    } catch (error) {
      throw asHttpError(error, caller)
    }
  }

  const app = new Hono()
  app.onError((error) => failure(asHttpError(error, ANONYMOUS)))
  app.on(
    ['POST', 'PATCH', 'DELETE'],
    '*',
    bodyLimit({
      maxSize: MAX_BODY_BYTES,
      onError: () => failure(refuse(413, { code: 'PGRST102', message: 'The body is larger than 10 MB' })),
    }),
  )
  app.all('/rpc/:name', (c) => answer(c.req.raw, c.req.param('name'), true))
  app.all('/:table', (c) => answer(c.req.raw, c.req.param('table')))
  app.all('*', (c) => {
    // Screens ask at the root, with the slash at its end, whether the backend can be reached.
    if (c.req.path === routePath(c).slice(0, -1)) return c.json({ schemas: ['public'] })
    return failure(refuse(404, { code: 'PGRST125', message: 'Invalid path specified in request URL' }))
  })
  return app
}

function failure({ status, body }: HttpError): Response {
  return Response.json(body, { status })
}

/** Clients know a refused token by this code and the word "JWT". */
async function callerOf(context: BackendContext, request: Request): Promise<Caller> {
  try {
    return await context.callerOf(request)
  } catch (error) {
    if (!(error instanceof HttpError) || error.status !== 401) throw error
    const message = /jwt/i.test(error.message) ? error.message : `JWT refused: ${error.message}`
    throw refuse(401, { code: 'PGRST301', message })
  }
}
