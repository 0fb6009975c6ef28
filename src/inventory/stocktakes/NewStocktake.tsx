import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { activeBranchesOf } from '@/core/companyBranches'
import { useAuth } from '@/core/session/AuthProvider'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { counted } from '@/shared/counted'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { Textarea } from '@/ui/fields/Textarea'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { CountScope, isScopeChosen } from './CountScope'
import { GoodsOnTheWay } from './GoodsOnTheWay'
import { createStocktake, type NewStocktakeRequest, OpenCountError } from './stocktakes'

interface NewStocktakeProps {
  tenantId: string
  /** Head office chooses one. */
  branchId: string | undefined
  onClose: () => void
  onStarted: (id: string) => void
}

export function NewStocktake({ tenantId, branchId, onClose, onStarted }: NewStocktakeProps) {
  const { user } = useAuth()
  const { isEnabled } = useCompanyOptions()
  // A second try after a lost answer must find what the first has begun.
  const [id] = useState(newId)
  const [step, setStep] = useState<'scope' | 'settings'>('scope')
  const [request, setRequest] = useState<NewStocktakeRequest>({
    branchId: branchId ?? '',
    scopeType: 'complete',
    categories: [],
    productId: null,
    sampleSize: 25,
    blindOverride: isEnabled('stock.blind_counts', branchId),
    showSellPrice: false,
    instructions: '',
    notes: '',
  })
  const change = (changes: Partial<NewStocktakeRequest>) =>
    setRequest((before) => ({ ...before, ...changes }))
  const { data: branches = [] } = useQuery({ ...activeBranchesOf(tenantId), enabled: !branchId })
  const isBlindByDefault = isEnabled('stock.blind_counts', request.branchId)

  const { mutate, isPending } = useSave(() => createStocktake(id, tenantId, user?.id, request), {
    refresh: ['stocktakes'],
    success: ({ number, lines }) => ({
      title: 'Stocktake Started',
      description: `${number} created with ${counted(lines, 'product')}`,
    }),
    failure: 'Error',
    onFailed(error) {
      const isOpen = error instanceof OpenCountError
      if (isOpen) notify.error('Active count already open', { description: error.message })
      return isOpen
    },
    onSaved() {
      onClose()
      onStarted(id)
    },
  })

  return (
    <Dialog open onOpenChange={(open) => open || isPending || onClose()}>
      <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>
            {`New Stocktake — ${step === 'scope' ? 'What are we counting?' : 'Count settings'}`}
          </DialogTitle>
        </DialogHeader>
        {step === 'scope' ? (
          <DialogBody className="grid gap-4">
            {!branchId && (
              <Field label="Branch">
                {(aria) => (
                  <Select
                    {...aria}
                    placeholder="Select branch"
                    options={branches.map(({ id, name, code }) => ({
                      value: id,
                      label: code ? `${name} (${code})` : name,
                    }))}
                    value={request.branchId}
                    onValueChange={(chosen) =>
                      change({
                        branchId: chosen,
                        categories: [],
                        blindOverride: isEnabled('stock.blind_counts', chosen),
                      })
                    }
                  />
                )}
              </Field>
            )}
            <CountScope request={request} onChange={change} />
          </DialogBody>
        ) : (
          <DialogBody className="grid gap-4">
            <GoodsOnTheWay branchId={request.branchId} />
            <Field
              inline
              label="Blind count"
              hint={`Hide system quantity and variance from counters. Default from company setting: ${isBlindByDefault ? 'on' : 'off'}.`}
            >
              {(aria) => (
                <Switch
                  {...aria}
                  checked={request.blindOverride}
                  onCheckedChange={(blindOverride) => change({ blindOverride })}
                />
              )}
            </Field>
            <Field
              inline
              label="Show sell price on printed sheet"
              hint="Useful for value cross-checks; off keeps sheets neutral for outside helpers."
            >
              {(aria) => (
                <Switch
                  {...aria}
                  checked={request.showSellPrice}
                  onCheckedChange={(showSellPrice) => change({ showSellPrice })}
                />
              )}
            </Field>
            <Field label="Instructions for counters (optional)">
              {(aria) => (
                <Textarea
                  {...aria}
                  rows={2}
                  placeholder="e.g. 'Start with the back-fridge, weigh loose items in grams.'"
                  value={request.instructions}
                  onValueChange={(instructions) => change({ instructions })}
                />
              )}
            </Field>
            <Field label="Internal notes (optional)">
              {(aria) => (
                <Textarea
                  {...aria}
                  rows={2}
                  placeholder="Reason for the count, reviewer name…"
                  value={request.notes}
                  onValueChange={(notes) => change({ notes })}
                />
              )}
            </Field>
          </DialogBody>
        )}
        <DialogFooter>
          {step === 'settings' && (
            <Button
              variant="ghost"
              className="sm:mr-auto"
              disabled={isPending}
              onClick={() => setStep('scope')}
            >
              Back
            </Button>
          )}
          <Button variant="outline" disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          {step === 'scope' ? (
            <Button disabled={!isScopeChosen(request)} onClick={() => setStep('settings')}>
              Next
            </Button>
          ) : (
            <Button disabled={isPending} onClick={() => mutate()}>
              {isPending ? 'Starting…' : 'Start Stocktake'}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
