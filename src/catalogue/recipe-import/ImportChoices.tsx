import { runsCompany } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'

export const DEFAULT_CHOICES = { updatesCosts: true, setsDeliveryPrices: true }
type Choices = typeof DEFAULT_CHOICES

/** Price levels are the whole company's. Until the answer has come nobody is told no. */
export function useMaySetPriceLevels(tenantId = ''): boolean {
  const { data: rights } = useOwnRights()
  return rights == null || runsCompany(rights, tenantId)
}

interface ImportChoicesProps {
  maySetPriceLevels: boolean
  hasDeliveryPrices: boolean
  choices: Choices
  onChange: (choices: Choices) => void
}

export function ImportChoices({
  maySetPriceLevels,
  hasDeliveryPrices,
  choices,
  onChange,
}: ImportChoicesProps) {
  return (
    <div className="mb-4 grid gap-2">
      <Field label="Update unit costs on existing ingredients" inline>
        {(aria) => (
          <Checkbox
            {...aria}
            checked={choices.updatesCosts}
            onCheckedChange={(checked) => onChange({ ...choices, updatesCosts: checked === true })}
          />
        )}
      </Field>
      {hasDeliveryPrices && (
        <Field
          label='Create "Delivery (Mr D & Uber)" price level with uplifted prices'
          hint={!maySetPriceLevels && 'Only an administrator of the company may set them.'}
          inline
        >
          {(aria) => (
            <Checkbox
              {...aria}
              disabled={!maySetPriceLevels}
              checked={choices.setsDeliveryPrices && maySetPriceLevels}
              onCheckedChange={(checked) => onChange({ ...choices, setsDeliveryPrices: checked === true })}
            />
          )}
        </Field>
      )}
    </div>
  )
}
