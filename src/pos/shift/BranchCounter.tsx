import type { ComponentProps } from 'react'
import { MoneyCounter } from './MoneyCounter'
import { FLOAT_DENOMINATIONS } from './openShift'

/** Tills leave out the 5c coins, which customers still pay with and a bank takes. */
const DENOMINATIONS = [...FLOAT_DENOMINATIONS, { value: 0.05, label: '5c' }]

/** Counts all the cash of a branch, for its bank. */
export default function BranchCounter(props: Omit<ComponentProps<typeof MoneyCounter>, 'denominations'>) {
  return <MoneyCounter {...props} denominations={DENOMINATIONS} />
}
