import { Check, ChevronDown } from 'lucide-react'
import { Select as Primitive } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { fieldClasses } from '@/ui/fields/Input'
import { choiceClasses, popupClasses } from '@/ui/layers/popup'

export interface SelectOption<V extends string = string> {
  value: V
  label: ReactNode
  disabled?: boolean
}

export interface SelectProps<V extends string>
  extends Omit<ComponentProps<'button'>, 'value' | 'defaultValue' | 'onChange' | 'children'> {
  options: readonly SelectOption<V>[]
  value?: V | null
  onValueChange?: (value: V) => void
  placeholder?: string
}

// The primitive keeps the empty text for "nothing chosen", but "All branches" often has just that value.
const EMPTY = '\u0000'

/** For a handful of choices; a long list is a `SearchSelect`. */
export function Select<V extends string>({
  options,
  value,
  onValueChange,
  placeholder = 'Select',
  className,
  disabled,
  name,
  ...props
}: SelectProps<V>) {
  const known = options.some((option) => option.value === value)
  return (
    <Primitive.Root
      value={known ? value || EMPTY : ''}
      onValueChange={(chosen) => onValueChange?.((chosen === EMPTY ? '' : chosen) as V)}
      disabled={disabled}
      name={name}
    >
      <Primitive.Trigger
        className={cn(
          fieldClasses,
          'flex h-control items-center justify-between gap-2 text-left data-placeholder:text-muted-foreground',
          className,
        )}
        {...props}
      >
        <span className="truncate">
          <Primitive.Value placeholder={placeholder} />
        </span>
        <ChevronDown aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          className={cn(
            popupClasses,
            'max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width) overflow-hidden',
          )}
        >
          <Primitive.Viewport className="max-h-80 p-1 till:max-h-96">
            {options.map((option) => (
              <Primitive.Item
                key={option.value}
                value={option.value || EMPTY}
                disabled={option.disabled}
                className={cn(choiceClasses, 'pr-8')}
              >
                <Primitive.ItemText>{option.label}</Primitive.ItemText>
                <Primitive.ItemIndicator className="absolute right-2">
                  <Check />
                </Primitive.ItemIndicator>
              </Primitive.Item>
            ))}
          </Primitive.Viewport>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
