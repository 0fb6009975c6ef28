import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { markOnboardingStep } from '@/frame/onboarding/checklist'
import { failureText } from '@/shared/failures/failures'
import { PRODUCT_QUERIES } from '../products/products'
import { countsOf } from './ImportResult'
import {
  commitImportBatch,
  type ImportBatch,
  type ImportFault,
  type ImportPlan,
  type ImportProgress,
  readImportFaults,
} from './importBatches'

export interface ImportOutcome {
  batch: ImportBatch
  faults: ImportFault[]
}

/** The first words of the queries that an import makes old. */
const REFRESHED = [...PRODUCT_QUERIES, 'product_categories', 'patrons', 'sales', 'csv_import_batches']

/** Runs an import and remembers how far it is. After a failure the same plan goes on. */
export function useImportRun() {
  const client = useQueryClient()
  const [progress, setProgress] = useState<ImportProgress | null>(null)
  const [error, setError] = useState<string | null>(null)

  async function run(plan: ImportPlan): Promise<ImportOutcome | null> {
    setError(null)
    setProgress({ step: 'Uploading', done: 0, total: plan.rows.length })
    try {
      const batch = await commitImportBatch(plan, setProgress)
      if (plan.entity === 'products' && countsOf(batch).created > 0) {
        void markOnboardingStep(plan.userId, 'add_product')
      }
      return { batch, faults: await readImportFaults(batch.id) }
    } catch (error) {
      setError(failureText(error))
      return null
    } finally {
      setProgress(null)
      for (const key of REFRESHED) void client.invalidateQueries({ queryKey: [key] })
    }
  }

  return { run, isRunning: progress !== null, progress, error, clear: () => setError(null) }
}
