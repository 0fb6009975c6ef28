/*
 * Turns the state of the database into headed text for a model to read. FACTS is a fixed list of
 * queries, each tagged with the kinds of review it serves; `factsFor` runs the matching ones
 * through the `read` it is given and puts the rows under their title. A query that fails ends the
 * whole call with its error.
 */
import type { AskCall } from '../runtime/define'

export type TestType = 'all' | 'security' | 'performance' | 'ui' | 'hardware'

interface Fact {
  /** What a model needs to know to read it. */
  title: string
  /**
   * 'all' need not be listed: `factsFor` lets every entry through for it.
   */
  types: TestType[]
  /**
   * Runs without parameters, and its column aliases become the JSON keys that the model sees.
   */
  query: string
}

/** Addresses, numbers and quoted words of an error may be somebody's. */
const PLAIN_MESSAGE = `left(regexp_replace(error_message, '''[^'']*''|"[^"]*"|“[^”]*”|\\S+@\\S+|\\d{3,}', '…', 'g'), 300)`

/**
 * The order here is that of the sections in the text: 'hardware' gets errors, terminals, print
 * jobs and the test robot. Error messages are masked before they are grouped, so "Order 12345
 * failed" and "Order 67890 failed" both become "Order … failed" and add up in one row if type and
 * severity match. In "at", the query string is dropped and path segments of 16 or more characters
 * are shortened to "…", which does the same for pages with long ids.
 */
const FACTS: Fact[] = [
  {
    title:
      'Row rules of the database, each with the tables that have it. Tables without a rule for a command refuse it to everybody.',
    types: ['security'],
    query: `select cmd, left(coalesce(qual, with_check), 400) as rule, string_agg(distinct tablename, ' ') as tables
      from pg_policies where schemaname in ('public', 'access') group by cmd, left(coalesce(qual, with_check), 400) order by 2`,
  },
  {
    title: 'Tables that every signed-in person can reach without a row rule',
    types: ['security'],
    query: `select relname as table from pg_class
      where relkind = 'r' and relnamespace = 'public'::regnamespace and not relrowsecurity
        and has_table_privilege('authenticated', oid, 'select, insert, update, delete')`,
  },
  {
    title: 'Sign-ins of the last 24 hours, blocked addresses and open incidents',
    types: ['security'],
    query: 'select security_figures() as figures',
  },
  {
    title: 'Errors of the last 7 days that nobody has resolved, by cause. "at" is the page or function.',
    types: ['security', 'performance', 'ui', 'hardware'],
    query: `select error_type as type, ${PLAIN_MESSAGE} as message, severity, sum(occurrences) as times,
        max(regexp_replace(
          split_part(coalesce(context ->> 'route', context ->> 'url', context ->> 'component'), '?', 1), '/[^/]{16,}', '/…', 'g')) as at
      from error_logs where not is_resolved and timestamp > now() - interval '7 days'
      group by 1, 2, 3 order by times desc limit 60`,
  },
  {
    title: 'Speed of the last 7 days in milliseconds, and the slowest calls',
    types: ['performance', 'ui'],
    query: `select performance_figures(10080) - 'buckets' as figures`,
  },
  {
    title: 'Timed jobs of the last 24 hours',
    types: ['performance'],
    query: `select job ->> 'name' as job, job -> 'runs' as runs, job -> 'failures' as failures, job -> 'avg_ms' as avg_ms
      from jsonb_array_elements(cloud_usage_figures() -> 'jobs') as job`,
  },
  {
    title: 'Terminals of all shops: how many are heard, and the grades of their last reports',
    types: ['hardware', 'performance'],
    query: 'select fleet_figures() as figures',
  },
  {
    title: 'Print jobs of the last 7 days, by state',
    types: ['hardware'],
    query: `select status, count(*) as jobs from print_jobs where created_at > now() - interval '7 days' group by status`,
  },
  {
    title: 'What the test robot found in its last run, by module',
    types: ['security', 'performance', 'ui', 'hardware'],
    query: `select module, test_name as test, status, case when status <> 'pass' then left(error_log, 200) end as error
      from robot_test_results where run_id = (select id from robot_test_runs order by started_at desc limit 1)`,
  },
]

/** What the database knows that a review of this kind can go by, as text. */
export async function factsFor(type: TestType, read: AskCall<unknown>['read']): Promise<string> {
  // Filled one query at a time. Each row is a line of JSON, and an empty result reads "None.", so
  // that the model can tell a question without findings from one that was not asked.
  const parts: string[] = []
  for (const { title, types, query } of FACTS) {
    if (type !== 'all' && !types.includes(type)) continue
    const rows = await read(query)
    parts.push(`## ${title}\n${rows.map((row) => JSON.stringify(row)).join('\n') || 'None.'}`)
  }
  return parts.join('\n\n')
}
