import { Button, type ButtonProps } from '@/ui/Button'
import { cn } from '@/ui/cn'
import type { ListFormat } from '@/ui/dataTable/saveList'

interface ExportButtonsProps extends Omit<ButtonProps, 'onClick' | 'asChild' | 'variant'> {
  onExport: (format: ListFormat) => unknown
}

/** One button in two parts: a list as CSV, in the words that are handed in, and as a workbook. */
export function ExportButtons({ onExport, className, ...button }: ExportButtonsProps) {
  return (
    <span className={cn('inline-flex print:hidden', className)}>
      <Button {...button} variant="outline" className="rounded-r-none" onClick={() => onExport('csv')} />
      <Button
        {...button}
        variant="outline"
        className="-ml-px rounded-l-none"
        title="The same as a workbook"
        onClick={() => onExport('xlsx')}
      >
        Excel
      </Button>
    </span>
  )
}
