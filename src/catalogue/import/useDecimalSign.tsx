import { useMemo, useState } from 'react'
import { type DecimalSign, readNumber } from '@/shared/amounts'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { type ColumnMapping, decimalSignsOf, type ImportField } from './columns'
import type { CsvFile } from './csvFile'

const SIGNS: readonly DecimalSign[] = [',', '.']

/** Asks what 1,250 is where nothing in the file shows it: a kilogram and a quarter, or more than a ton. */
export function useDecimalSign(file: CsvFile, mapping: ColumnMapping, fields: readonly ImportField[]) {
  const [decimalSign, choose] = useState<DecimalSign>()
  const { unclear } = useMemo(() => decimalSignsOf(file, mapping, fields), [file, mapping, fields])
  const numbers = (text: string) => SIGNS.map((value) => ({ value, label: String(readNumber(text, value)) }))
  return {
    file: { ...file, decimalSign },
    fault: unclear && !decimalSign ? `Say what "${unclear}" is in this file` : undefined,
    question: unclear && (
      <Field
        label={`What is "${unclear}" in this file?`}
        hint="Its other amounts don't show which sign begins the decimals"
        required
        className="mb-4 max-w-xs"
      >
        {(aria) => (
          <Select
            {...aria}
            className="w-full"
            placeholder="Choose"
            options={numbers(unclear)}
            value={decimalSign ?? null}
            onValueChange={choose}
          />
        )}
      </Field>
    ),
  }
}
