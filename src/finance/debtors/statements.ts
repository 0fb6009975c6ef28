/*
 * Reads, generates and mails client statements. `runStatements` takes the clients from the ageing
 * figures and serves them one after another: each statement is generated first, and the id that
 * comes back is what gets mailed. What happened to each client is gathered as a result instead of
 * thrown.
 */
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { failureText } from '@/shared/failures/failures'
import type { RowOf } from '@/ui/dataTable/DataTable'
import { fetchArAging, groupAgingByClient, UNALLOCATED } from './ageing'

export const statementsOf = (tenantId: string) => () =>
  backendClient
    .from('client_statements')
    .select(
      'id, debtor_id, statement_date, opening_balance, total_invoiced, total_paid, closing_balance, emailed_at, client:fin_customers(name, email)',
    )
    .eq('tenant_id', tenantId)

export type Statement = RowOf<ReturnType<typeof statementsOf>>

export const statementCount = (tenantId: string) => ({
  queryKey: ['client_statements', 'count', tenantId],
  async queryFn() {
    // `head` asks for the count without fetching any rows.
    const { count } = await backendClient
      .from('client_statements')
      .select('id', { count: 'exact', head: true })
      .eq('tenant_id', tenantId)
      .throwOnError()
    return count ?? 0
  },
})

export const statementQuery = (id: string) => ({
  queryKey: ['client_statements', 'one', id],
  async queryFn() {
    // `maybeSingle` gives null for an id without a row, where `single` would fail.
    const { data } = await backendClient
      .from('client_statements')
      .select(
        '*, client:fin_customers(name, email, phone, address, vat_number), issuer:customers(name, phone, email)',
      )
      .eq('id', id)
      .maybeSingle()
      .throwOnError()
    return data
  },
})

export async function generateStatement(tenantId: string, clientId: string, asOf: string): Promise<string> {
  const { data } = await backendClient
    .rpc('fn_generate_customer_statement', { p_tenant_id: tenantId, p_debtor_id: clientId, p_as_of: asOf })
    .throwOnError()
  // An answer without an id counts as a failure too, so callers can rely on having one.
  if (!data) throw new Error('Statement not generated')
  return data
}

/**
 * Sends without the `once` flag that a run over all clients sets.
 */
export const mailStatement = (id: string) =>
  callServerFunction('send-customer-statement', { statement_id: id })

export interface StatementResult {
  clientId: string
  client: string
  ok: boolean
  /**
   * What was done, or why it failed if `ok` is false.
   */
  detail: string
}

interface StatementRun {
  tenantId: string
  asOf: string
  byMail: boolean
  /** Called after each client, with all results so far and the number of clients. */
  onProgress?: (done: readonly StatementResult[], clients: number) => void
}

/** Writes the statement of every client who has something to settle. One who can't be served stops no other. */
export async function runStatements({
  tenantId,
  asOf,
  byMail,
  onProgress,
}: StatementRun): Promise<StatementResult[]> {
  // Invoices without a client form a group of their own, and there is nobody to write a statement
  // to. A failure to read the ageing figures does end the whole run.
  const clients = groupAgingByClient(await fetchArAging(tenantId, { asOf })).filter(
    ({ customer_id }) => customer_id !== UNALLOCATED,
  )
  const results: StatementResult[] = []
  for (const { customer_id: clientId, customer_name: client } of clients) {
    // The second handler turns a failure into a result, so the loop goes on to the next client.
    results.push(
      await serve(tenantId, clientId, asOf, byMail).then(
        (detail) => ({ clientId, client, ok: true, detail }),
        (error) => ({ clientId, client, ok: false, detail: failureText(error) || 'Failed' }),
      ),
    )
    // Passes a copy, because `results` keeps growing; a list handed out earlier stays as it was.
    onProgress?.([...results], clients.length)
  }
  return results
}

/**
 * If mailing fails, the client is reported as failed although the statement has already been
 * generated.
 */
async function serve(tenantId: string, clientId: string, asOf: string, byMail: boolean): Promise<string> {
  const id = await generateStatement(tenantId, clientId, asOf)
  if (!byMail) return 'Generated'
  // With `once`, an answer that nothing was sent is read as mailed before, and counts as a
  // success.
  const { sent } = await callServerFunction('send-customer-statement', { statement_id: id, once: true })
  return sent ? 'Generated & emailed' : 'Was emailed before'
}
