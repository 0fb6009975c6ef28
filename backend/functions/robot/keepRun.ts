import type { Sql } from '../../db/database'
import { type Findings, summaryOf } from './findings'
import type { Played } from './play'

/** Clears the robot's companies away and stores what it has found. */
export async function keepRun(sql: Sql, { startedAt, findings, companies }: Played) {
  if (companies.length) await clearAway(sql, findings, companies)
  const summary = summaryOf(findings)
  const { rows } = await sql.query<{ id: string }>(
    `insert into robot_test_runs (started_at, mode, stability_score, pass_count, fail_count, warning_count, critical_count)
     values ($1, 'full_test', $2, $3, $4, $5, $6) returning id`,
    [startedAt, summary.score, summary.pass, summary.fail, summary.warnings, summary.critical],
  )
  const run_id = rows[0]!.id
  await keepRows(sql, 'robot_test_results', run_id, findings.results)
  await keepRows(sql, 'robot_test_defects', run_id, findings.defects)
  return { run_id, results: findings.results, defects: findings.defects, summary }
}

async function clearAway(sql: Sql, findings: Findings, companies: string[]): Promise<void> {
  await sql.query('savepoint clearing')
  try {
    await sql.query(
      'select internal.remove_robot_company(id) from internal.robot_companies() where id = any ($1)',
      [companies],
    )
    await sql.query('release savepoint clearing')
    findings.add('cleanup', 'The robot leaves nothing behind', 'nothing', 'nothing')
  } catch (error) {
    await sql.query('rollback to savepoint clearing')
    findings.fail('cleanup', 'The robot leaves nothing behind', error, {
      proposedFix: 'Clean up the robot’s data on its page',
    })
  }
}

const keepRows = (
  sql: Sql,
  table: 'robot_test_results' | 'robot_test_defects',
  runId: string,
  rows: object[],
) =>
  sql.query(
    `insert into ${table}
     select (jsonb_populate_record(null::${table}, row || jsonb_build_object(
       'id', gen_random_uuid(), 'run_id', $1::uuid, 'created_at', clock_timestamp()))).*
     from jsonb_array_elements($2) with ordinality as given(row, at) order by at`,
    [runId, JSON.stringify(rows)],
  )
