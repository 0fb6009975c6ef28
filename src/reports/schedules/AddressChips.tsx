import { X } from 'lucide-react'
import { useState } from 'react'
import { isEmailAddress } from '@/shared/emailAddress'
import { Button } from '@/ui/Button'
import type { BoundField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { addressesIn, wrongAddresses } from './schedules'

const ENDS_AN_ADDRESS = ['Enter', ',', ';']

/** A list of addresses, typed one by one or pasted as they stand elsewhere. */
export function AddressChips({ value, onValueChange, ...field }: BoundField<string[]>) {
  const [typed, type] = useState('')

  function add() {
    const addresses = addressesIn(typed)
    const wrong = wrongAddresses(addresses)
    if (wrong) notify.error(wrong)
    onValueChange([...new Set([...value, ...addresses.filter(isEmailAddress)])])
    type('')
  }

  return (
    <div className="grid gap-2">
      <div className="flex gap-2">
        <Input
          {...field}
          autoComplete="off"
          placeholder="name@example.com — press Enter or comma"
          value={typed}
          onValueChange={type}
          onKeyDown={(event) => {
            if (!ENDS_AN_ADDRESS.includes(event.key)) return
            event.preventDefault()
            add()
          }}
        />
        <Button variant="outline" disabled={field.disabled} onClick={add}>
          Add
        </Button>
      </div>
      {value.length > 0 && (
        <ul className="flex flex-wrap gap-1.5">
          {value.map((address) => (
            <li key={address} className="inline-flex min-w-0 items-center rounded-md border pl-2">
              <span className="truncate">{address}</span>
              <Button
                variant="ghost"
                size="icon"
                className="size-7"
                disabled={field.disabled}
                aria-label={`Remove ${address}`}
                onClick={() => onValueChange(value.filter((each) => each !== address))}
              >
                <X />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
