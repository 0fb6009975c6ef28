import type { ReportPlace } from '../center/catalogue'
import { ReportScreen } from '../report/ReportScreen'
import { PAYMENT_MIX } from './paymentMix'
import { ReductionFigures } from './ReductionFigures'

export default function PaymentMixReport({ customerId, branchId }: ReportPlace) {
  return (
    <ReportScreen
      report={PAYMENT_MIX}
      customerId={customerId}
      branchId={branchId}
      after={(_, scope) => <ReductionFigures scope={scope} kinds={['Void', 'Refund']} />}
    />
  )
}
