import type { QueuedSale } from '@/device/queue/queueRecords'
import type { ActionReply } from '@/device/terminalProxy'
import type { WalletApproval } from '@/sale/chargeSale'
import type { OfflineSaleRecord } from '@/sale/offlineSale'
import type { HistoricalCapture, SaleSyncPayload } from '@/sale/saleRows'
import type { SaleSnapshot } from '@/sale/saleSnapshot'
import type { Tender } from '@/sale/tender'

export type SaleReply = ActionReply<'sync_sale'>

/** A sale that is paid. The till has forgotten it and serves the next customer. */
export interface AcceptedSale {
  snapshot: SaleSnapshot
  tender: Tender
  rows: SaleSyncPayload
  /** As it is sent, without a number of its own. */
  record: OfflineSaleRecord
  /** As it waits on the device; null on a device that could not keep it. */
  queued: QueuedSale | null
  /** When the backend holds it already. */
  reply?: SaleReply
  queuedAt: Date
  capture: HistoricalCapture | null
  cashTendered?: number
  change: number
  approval: WalletApproval | null
  isDrawerOpen: Promise<boolean>
}

/** How a sale ended: on the backend, or offline in the queue. */
export interface SaleResult {
  offline: boolean
  /** The backend's id, or the client sale id. */
  saleId: string
  orderNumber: string | null
  invoiceNumber: string | null
  /** By the backend's clock, where it has said so: the device's may have jumped since it was last compared. */
  soldAt?: Date
  loyalty?: SaleReply['loyalty']
  unsent?: SaleReply['unsent']
}
