import type { Report } from '../report/report'
import type { ReportPlace } from './catalogue'

/** The screen of a report that needs nothing but its description: `load: pageOf(() => import('…').then((m) => m.REPORT))`. */
export const pageOf =
  <Row extends object>(describe: () => Promise<Report<Row>>) =>
  async () => {
    const [report, { ReportScreen }] = await Promise.all([describe(), import('../report/ReportScreen')])
    return {
      default: ({ customerId, branchId }: ReportPlace) => (
        <ReportScreen report={report} customerId={customerId} branchId={branchId} />
      ),
    }
  }
