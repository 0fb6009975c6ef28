import { ReportChart } from '@/frame/output/ReportChart'
import type { ReportPlace } from '../center/catalogue'
import { ReportScreen } from '../report/ReportScreen'
import { HOURLY_SALES } from './timeOfDay'

export default function HourlySales({ customerId, branchId }: ReportPlace) {
  return (
    <ReportScreen
      report={HOURLY_SALES}
      customerId={customerId}
      branchId={branchId}
      underChart={(hours) =>
        hours.length > 0 && (
          <>
            <h3 className="mt-6 mb-3 font-semibold">Hour totals</h3>
            <ReportChart
              type="bar"
              data={hours.map((row) => ({ ...row }))}
              xKey="hour"
              series={[{ key: 'total', label: 'Revenue' }]}
              currency
              height={220}
            />
          </>
        )
      }
    />
  )
}
