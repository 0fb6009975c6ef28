import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { LookupField } from '@/ui/fields/LookupField'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { useSave } from '@/ui/record/useSave'
import type { Goods } from './delivery'
import { askAtDesk, type DeliveryDesk } from './deliveryDesk'
import { PhotoChooser } from './PhotoChooser'
import { type ReadLine, readPhoto } from './photo'

interface PhotoGoodsProps {
  desk: DeliveryDesk
  /** The supplier's number, where the paper says one. */
  onNumber: (number: string) => void
  onPhoto: (photo: File) => void
  onGoods: (goods: Goods, quantity: number, unitCost: number | null) => void
}

/** Reads the paper. Every row is confirmed by a person before it counts. */
export function PhotoGoods({ desk, onNumber, onPhoto, onGoods }: PhotoGoodsProps) {
  const [lines, setLines] = useState<readonly ReadLine[]>([])
  const reading = useSave((photo: File) => readPhoto(desk, photo), {
    success: ({ lines, note }) => ({
      title: 'Scan complete',
      description: [`${lines.length} lines extracted — confirm each row.`, note].filter(Boolean).join(' '),
    }),
    failure: 'Scan failed',
    onSaved(note) {
      if (note.number) onNumber(note.number)
      setLines(note.lines)
    },
  })

  const change = (key: number, changes: Partial<ReadLine>) =>
    setLines((now) => now.map((line) => (line.key === key ? { ...line, ...changes } : line)))

  function confirm({ key, goods, quantity, unitCost }: ReadLine) {
    if (!goods) return
    onGoods(goods, quantity || 1, unitCost || null)
    change(key, { state: 'added' })
  }

  const matched = lines.filter(({ goods, state }) => goods && state === 'open')
  return (
    <div className="grid gap-4">
      <PhotoChooser
        isReading={reading.isPending}
        onPhoto={(photo) => {
          setLines([])
          onPhoto(photo)
          reading.mutate(photo)
        }}
      >
        <span className="font-medium">Drop, click to upload, or paste (Ctrl+V) the delivery note</span>
        <span className="text-muted-foreground text-xs">
          JPG / PNG up to 10 MB — capture noted in the audit log
        </span>
      </PhotoChooser>
      {lines.length > 0 && (
        <>
          <p className="text-muted-foreground">
            Every row must be confirmed by a person before it becomes a GRV line.
          </p>
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Read from document</TableHead>
                <TableHead className="min-w-52">Matched product</TableHead>
                <TableHead numeric>Qty</TableHead>
                <TableHead numeric>Unit cost</TableHead>
                <TableHead>Confidence</TableHead>
                <TableHead>Action</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {lines.map((line) => (
                <TableRow key={line.key} className={line.state === 'open' ? undefined : 'opacity-50'}>
                  <TableCell>{line.text}</TableCell>
                  <TableCell>
                    <LookupField
                      aria-label={`Product for ${line.text}`}
                      placeholder="Search product…"
                      disabled={line.state !== 'open'}
                      shown={line.goods?.name ?? ''}
                      queryKey={['products', 'goods-in', desk.branchId]}
                      search={async (text) => {
                        const { scanned, goods } = await askAtDesk(desk, 'find_goods', { text })
                        return (scanned ? [scanned] : goods).map((product) => ({
                          value: product.id,
                          label: product.name,
                          detail: product.sku,
                          product,
                        }))
                      }}
                      onChoose={(option) => change(line.key, { goods: option?.product ?? null })}
                    />
                  </TableCell>
                  <TableCell numeric>
                    <NumberField
                      aria-label={`Quantity of ${line.text}`}
                      className="w-20"
                      decimals={3}
                      trimZeros
                      disabled={line.state !== 'open'}
                      value={line.quantity}
                      onValueChange={(quantity) => change(line.key, { quantity: quantity ?? 0 })}
                    />
                  </TableCell>
                  <TableCell numeric>
                    <NumberField
                      aria-label={`Unit cost of ${line.text}`}
                      className="w-24"
                      decimals={4}
                      trimZeros
                      disabled={line.state !== 'open'}
                      value={line.unitCost}
                      onValueChange={(unitCost) => change(line.key, { unitCost: unitCost ?? 0 })}
                    />
                  </TableCell>
                  <TableCell>
                    <State needs={line.confidence === 'low' ? 'soon' : undefined}>{line.confidence}</State>
                  </TableCell>
                  <TableCell>
                    {line.state === 'open' ? (
                      <span className="flex gap-2">
                        <Button size="sm" disabled={!line.goods} onClick={() => confirm(line)}>
                          Confirm
                        </Button>
                        <Button
                          size="sm"
                          variant="outline"
                          onClick={() => change(line.key, { state: 'skipped' })}
                        >
                          Skip
                        </Button>
                      </span>
                    ) : line.state === 'added' ? (
                      'Added'
                    ) : (
                      'Skipped'
                    )}
                  </TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
          {matched.length > 0 && (
            <Button variant="outline" className="justify-self-start" onClick={() => matched.forEach(confirm)}>
              Confirm all matched
            </Button>
          )}
        </>
      )}
    </div>
  )
}
