import { useQuery } from '@tanstack/react-query'
import { CircleAlert, CircleCheck, Globe, Network, Pencil, Printer, Trash2, Usb } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { Card } from '@/ui/page/Card'
import { useSave } from '@/ui/record/useSave'
import type { BranchPrinter } from '../branchPrinters'
import { connectionOf } from '../connection'
import { confirmRemoval } from './confirmRemoval'
import {
  connectionLabel,
  hasSystemName,
  isNetworkPrinter,
  PRINTERS,
  terminalsOf,
  typeLabel,
} from './printerRecord'
import { removePrinter } from './printerRemoval'
import { tryPrinter } from './tryPrinter'

interface PrinterCardProps {
  printer: BranchPrinter
  /** All of the branch. */
  printers: readonly BranchPrinter[]
  onEdit: () => void
}

export function PrinterCard({ printer, printers, onEdit }: PrinterCardProps) {
  const card = useRef<HTMLLIElement>(null)
  const { name, status, model, last_heartbeat: lastSeen, is_active: isActive } = printer
  const { data: terminals } = useQuery(terminalsOf(printer.branch_id))
  const terminal = terminals?.find(({ value }) => value === printer.assigned_terminal_id)
  const test = useSave(() => tryPrinter(printer), {
    // Printing has said how the printer is.
    refresh: [PRINTERS],
    onSaved: ({ outcome, title, ...more }) => void NOTICES[outcome](title, more),
  })
  const removal = useSave(removePrinter, {
    success: 'Printer removed',
    failure: 'Failed to remove printer',
    refresh: [PRINTERS],
    // The card goes, and the focus would go with it.
    onSaved: () => card.current?.parentElement?.focus(),
  })

  async function remove() {
    try {
      const agreed = await confirmRemoval(printer, printers)
      if (agreed) removal.mutate({ printer, ...agreed })
    } catch (error) {
      notify.error(error)
    }
  }

  return (
    <li ref={card}>
      <Card
        className={cn('flex h-full flex-col gap-3 p-4', !isActive && 'bg-muted/50 text-muted-foreground')}
      >
        <div className="flex items-start gap-2">
          <StatusIcon printer={printer} />
          <h2 className="wrap-anywhere mr-auto font-semibold text-base leading-6">{name}</h2>
          {!isActive && <Badge variant="outline">Inactive</Badge>}
          {status && <Badge variant={BADGES[status] ?? 'secondary'}>{status}</Badge>}
        </div>
        <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
          <Fact name="Type">{typeLabel(printer)}</Fact>
          <Fact name="Connection">{connectionLabel(printer)}</Fact>
          {model && <Fact name="Model">{model}</Fact>}
          {isNetworkPrinter(printer) && <Fact name="Address">{addressOf(printer)}</Fact>}
          {hasSystemName(printer) && printer.qz_printer_name && (
            <Fact name="OS Printer">{printer.qz_printer_name}</Fact>
          )}
          {terminal && <Fact name="Terminal">{terminal.label}</Fact>}
          {lastSeen && <Fact name="Last seen">{dateTime(lastSeen)}</Fact>}
        </dl>
        <div className="mt-auto flex gap-2">
          <Button
            variant="outline"
            size="sm"
            className="flex-1"
            aria-label={`Test ${name}`}
            disabled={test.isPending}
            onClick={() => {
              if (isNetworkPrinter(printer))
                notify.info(`Testing network printer at ${addressOf(printer)}...`)
              test.mutate()
            }}
          >
            <Printer /> {test.isPending ? 'Testing...' : 'Test'}
          </Button>
          <Button variant="outline" size="sm" className="flex-1" aria-label={`Edit ${name}`} onClick={onEdit}>
            <Pencil /> Edit
          </Button>
          <Button
            variant="ghost"
            size="sm"
            aria-label={`Remove ${name}`}
            className="text-muted-foreground hover:text-destructive"
            disabled={removal.isPending}
            onClick={remove}
          >
            <Trash2 />
          </Button>
        </div>
      </Card>
    </li>
  )
}

const addressOf = ({ ip_address, port }: BranchPrinter) => `${ip_address}:${port ?? 9100}`

const NOTICES = { printed: notify.success, failed: notify.error, asked: notify.info }

const BADGES: Record<string, 'success' | 'destructive'> = { online: 'success', error: 'destructive' }

function StatusIcon({ printer }: { printer: BranchPrinter }) {
  const look = 'mt-1 size-4 shrink-0'
  if (printer.status === 'online') return <CircleCheck aria-hidden className={cn(look, 'text-success')} />
  if (printer.status === 'error') return <CircleAlert aria-hidden className={cn(look, 'text-destructive')} />
  const connection = connectionOf(printer)
  const Icon = connection === 'browser' ? Globe : connection === 'usb' ? Usb : Network
  return <Icon aria-hidden className={cn(look, 'text-muted-foreground')} />
}

function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <>
      <dt className="text-muted-foreground">{name}</dt>
      <dd className="wrap-anywhere select-text">{children}</dd>
    </>
  )
}
