import { Plus } from 'lucide-react'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { reachedRow } from '@/core/writes'
import { newId } from '@/shared/ids'
import type { TenderName } from '@/shared/tenders'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Section } from '@/ui/page/Section'
import { isSame } from '@/ui/record/formValues'
import { type LineColumn, Lines } from '@/ui/record/Lines'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import type { Store } from './webStore'

const OFFERED: (TenderName | 'paid_online')[] = [
  'cash',
  'card',
  'eft',
  'voucher',
  'account',
  'yoco',
  'zapper',
  'paid_online',
]
const TENDERS = OFFERED.map((value) => ({
  value,
  label: value,
}))

interface Mapping {
  id: string
  method: string
  tender: string
}

/** What is stored of them: a line without a method is none, and of two for one method the lower one counts. */
export const mapOf = (mappings: readonly Omit<Mapping, 'id'>[]): Record<string, string> =>
  Object.fromEntries(
    mappings.flatMap(({ method, tender }) => (method.trim() ? [[method.trim(), tender]] : [])),
  )

const COLUMNS: readonly LineColumn<Mapping>[] = [
  {
    name: 'method',
    label: 'Woo method code',
    field: (field) => <Input {...field} autoComplete="off" placeholder="cod" />,
  },
  {
    name: 'tender',
    label: 'Tillora tender',
    width: 200,
    field: (field) => <Select {...field} options={TENDERS} />,
  },
]

export function PaymentMethodMap({ store }: { store: Store | null }) {
  return store ? <MapEditor key={store.id} store={store} /> : <p>Connect a store first.</p>
}

function MapEditor({ store }: { store: Store }) {
  const [mappings, setMappings] = useState<Mapping[]>(() =>
    Object.entries(store.payment_method_map ?? {}).map(([method, tender]) => ({
      id: newId(),
      method,
      tender: String(tender),
    })),
  )
  useLeaveGuard(!isSame(mapOf(mappings), store.payment_method_map ?? {}))
  const save = useSave(
    async () => {
      const { data } = await backendClient
        .from('woocommerce_stores')
        .update({ payment_method_map: mapOf(mappings) })
        .eq('id', store.id)
        .select('id')
        .throwOnError()
      reachedRow(data)
    },
    { success: 'Payment method map saved', failure: 'Save failed', refresh: ['woocommerce_stores'] },
  )
  return (
    <Section
      className="max-w-2xl"
      title="Payment method mapping"
      note={
        <>
          Map WooCommerce payment method codes (e.g. <code>cod</code>, <code>paypal</code>,{' '}
          <code>stripe</code>) to Tillora tender types. Online-paid orders should map to <b>paid_online</b> so
          the POS locks the tender.
        </>
      }
    >
      {mappings.length > 0 && <Lines lines={mappings} onChange={setMappings} columns={COLUMNS} />}
      <div className="mt-4 flex gap-2">
        <Button
          variant="outline"
          onClick={() => setMappings([...mappings, { id: newId(), method: '', tender: 'cash' }])}
        >
          <Plus />
          Add mapping
        </Button>
        <Button disabled={save.isPending} onClick={() => save.mutate()}>
          {save.isPending ? 'Saving…' : 'Save'}
        </Button>
      </div>
    </Section>
  )
}
