import type { ComponentProps } from 'react'
import { Input } from './Input'

/** A colour is picked, or typed as a brand's guide gives it. */
export const ColourInput = ({ value, onValueChange, ...text }: ComponentProps<typeof Input>) => (
  <div className="flex gap-2">
    <Input
      type="color"
      aria-label="Pick a color"
      className="w-14 shrink-0 cursor-pointer p-1"
      value={value}
      onValueChange={onValueChange}
    />
    <Input {...text} autoComplete="off" value={value} onValueChange={onValueChange} />
  </div>
)
