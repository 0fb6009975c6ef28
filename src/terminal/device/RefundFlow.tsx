/*
 * Tells whether this build supports the edge refund flow, with a badge and the versions behind the
 * verdict. Below the required version it adds a warning about refunds on Windows terminals.
 */
import { APP_VERSION, MIN_EDGE_REFUND_VERSION, REFUND_FLOW_TAG, supportsEdgeRefund } from '@/core/appVersion'
import { Badge } from '@/ui/figures/Badge'

/** A build that still writes refunds by itself is refused by the backend, and the cashier sees only that it failed. */
export function RefundFlow({ shellVersion }: { shellVersion: string }) {
  // The verdict rests on the version of the JS bundle alone. `shellVersion` is only displayed, so
  // a recent shell with an old bundle still gets the warning.
  const isCurrent = supportsEdgeRefund(APP_VERSION)
  return (
    <section className="grid gap-1.5 rounded-md border px-3 py-2">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h3 className="font-medium">Refund flow</h3>
        {isCurrent ? (
          <Badge variant="success">Edge function ({REFUND_FLOW_TAG})</Badge>
        ) : (
          <Badge variant="warning">Legacy client insert — update required</Badge>
        )}
      </div>
      <p className="flex flex-wrap gap-x-4 text-muted-foreground text-xs">
        <span>JS bundle: {APP_VERSION}</span>
        <span>Desktop shell: {shellVersion}</span>
        <span>Required: {MIN_EDGE_REFUND_VERSION}+</span>
        <span>Flow tag: {REFUND_FLOW_TAG}</span>
      </p>
      {!isCurrent && (
        <p className="text-sm text-warning">
          This build is below {MIN_EDGE_REFUND_VERSION}. Refunds will fail on Windows terminals until the
          desktop app updates.
        </p>
      )}
    </section>
  )
}
