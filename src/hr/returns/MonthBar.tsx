import { RefreshCw } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/fields/Field'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { monthChoices } from './months'

interface MonthBarProps {
  month: string
  onMonth: (month: string) => void
  /** Works the month out again. */
  action: string
  isBusy: boolean
  onAction: () => unknown
  children: ReactNode
}

export function MonthBar({ month, onMonth, action, isBusy, onAction, children }: MonthBarProps) {
  const [choices] = useState(monthChoices)
  return (
    <div className="flex flex-wrap items-end gap-2">
      <Field label="Period (month)" className="w-52 max-sm:w-full">
        {(field) => <SearchSelect {...field} options={choices} value={month} onValueChange={onMonth} />}
      </Field>
      <Button variant="outline" disabled={isBusy} onClick={onAction}>
        <RefreshCw className={cn(isBusy && 'animate-spin')} />
        {action}
      </Button>
      {children}
    </div>
  )
}
