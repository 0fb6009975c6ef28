import { z } from 'zod'
import { toBase64 } from '../../../src/shared/base64'
import {
  type RobotReportDefect,
  type RobotReportResult,
  type RobotReportRun,
  robotReport,
} from '../../../src/shared/robotReport'
import { Refusal, serverFunction } from '../runtime/define'

const BUCKET = 'system-backups'
const LINK_OPENS_FOR_S = 60 * 60

/** Stores what a run of the robot has found, where only operators get to it, and mails it to who asks. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ run_id: z.uuid(), email_to_admin: z.boolean().default(false) }),
  async run(call) {
    const { sql, input, caller, accounts } = call
    const { rows: runs } = await sql.query<RobotReportRun>(
      'select *, to_jsonb(started_at) #>> $2 as started_at from robot_test_runs where id = $1',
      [input.run_id, '{}'],
    )
    const run = runs[0]
    if (!run) throw new Refusal('This run is no longer stored.')
    const list = async <Row>(table: 'robot_test_results' | 'robot_test_defects') =>
      (await sql.query<Row>(`select * from ${table} where run_id = $1 order by created_at`, [input.run_id]))
        .rows
    const text = robotReport(
      run,
      await list<RobotReportResult>('robot_test_results'),
      await list<RobotReportDefect>('robot_test_defects'),
    )

    const file_name = `audit-report-${run.started_at!.slice(0, 16).replace(/\D/g, '')}.txt`
    const admin_email = caller.userId ? ((await accounts.find('id', caller.userId))?.email ?? null) : null
    const email_sent = input.email_to_admin && admin_email !== null
    if (email_sent) {
      await call.sendEmail({
        to: admin_email,
        template: 'robot_report',
        subject: `Robot test: ${run.stability_score ?? 0}/100`,
        text: `${run.pass_count} tests passed, ${run.fail_count} failed. The report is attached.`,
        attachments: [
          { filename: file_name, contentType: 'text/plain; charset=utf-8', content: toBase64(text) },
        ],
      })
    }
    const path = `robot-reports/${input.run_id}.txt`
    const { rows: stored } = await sql.query(
      'select from storage.objects where bucket_id = $1 and name = $2',
      [BUCKET, path],
    )
    if (!stored.length) {
      await call.storeFile(BUCKET, path, new Blob([text], { type: 'text/plain; charset=utf-8' }))
    }
    const link = await call.signFile(BUCKET, path, LINK_OPENS_FOR_S)
    return { report_url: new URL(link, call.request.url).href, file_name, email_sent, admin_email }
  },
})
