import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { ChooseEntity } from './ChooseEntity'
import { FileImport } from './FileImport'
import type { ImportDecision } from './importBatches'
import type { ImportEntity } from './importEntities'

interface LegacyCsvImportWizardProps {
  /** "all" for the whole company; without it the portal's branch. */
  branchOverride?: string
}

/** Brings in what an earlier system has kept, one kind of record and one file at a time. */
export function LegacyCsvImportWizard({ branchOverride }: LegacyCsvImportWizardProps) {
  const { branchId } = usePortalContext().context
  const [entity, setEntity] = useState<ImportEntity>('products')
  const [defaultDecision, setDefaultDecision] = useState<ImportDecision>('skip')
  const [filesBefore, setFilesBefore] = useState(0)
  return (
    <div className="grid grid-cols-1 gap-4">
      <ChooseEntity entity={entity} onChoose={setEntity} />
      <FileImport
        // Another kind of record begins anew, and so does another file.
        key={`${entity}:${filesBefore}`}
        entity={entity}
        branchId={branchOverride === 'all' ? null : (branchOverride ?? branchId ?? null)}
        defaultDecision={defaultDecision}
        onDefaultDecision={setDefaultDecision}
        onRestart={() => setFilesBefore((count) => count + 1)}
      />
    </div>
  )
}
