import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Badge } from '@/ui/figures/Badge'
import { Alert } from '@/ui/page/Alert'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { RecipeImportPanel } from '../recipe-import/RecipeImportPanel'
import { SmartImportPanel } from '../recipe-import/SmartImportPanel'
import { ImportProcess, ImportQuality } from './ImportAdvice'
import { ImportHistory } from './ImportHistory'
import { ImportTemplates } from './ImportTemplates'
import { LegacyCsvImportWizard } from './LegacyCsvImportWizard'

const ALL = 'all'
const ALL_BRANCHES = 'All branches (catalogue only)'

export default function ImportModulePage() {
  const { tenantId } = usePortalContext().context
  return (
    <>
      <PageHeader
        title="Import Module"
        subtitle={
          <span className="max-sm:hidden">
            Templates, processes, quality checks & legacy data import — one place
          </span>
        }
      />
      {tenantId && <ImportsOf tenantId={tenantId} />}
    </>
  )
}

function ImportsOf({ tenantId }: { tenantId: string }) {
  const { context, isGlobalAdmin } = usePortalContext()
  const { mayManage, isAsking } = useMayManage('manage_products', tenantId)
  const { data: branches = [] } = useQuery(activeBranchesOf(tenantId))
  const [target, setTarget] = useState(context.branchId ?? ALL)
  if (isAsking) return null
  if (!mayManage) {
    return (
      <Alert
        variant="warning"
        title="Importing is for managers and those with the right to manage products."
      />
    )
  }
  const chosen = branches.find(({ id }) => id === target)
  return (
    <>
      <Section
        title="Target branch"
        note={
          <>
            Pick the branch this import belongs to. Catalogue data (products, categories, patrons) can apply
            to <strong>all branches</strong>; historical sales must target a specific branch.
          </>
        }
      >
        <div className="flex flex-wrap items-end gap-x-4 gap-y-2 pt-1">
          <Field label="Branch" className="w-full sm:w-80">
            {(aria) => (
              <Select
                {...aria}
                className="w-full"
                value={target}
                onValueChange={setTarget}
                options={[
                  { value: ALL, label: ALL_BRANCHES },
                  ...branches.map(({ id, name }) => ({ value: id, label: name })),
                ]}
              />
            )}
          </Field>
          <Badge variant="secondary" className="mb-2">
            Selected: {target === ALL ? ALL_BRANCHES : (chosen?.name ?? 'Unknown branch')}
          </Badge>
        </div>
      </Section>
      <TabbedSections
        // Who is an operator is known a moment later, and begins with a tab of his own.
        key={String(isGlobalAdmin)}
        tabs={[
          ...(isGlobalAdmin
            ? [{ value: 'smart', label: 'Smart Import', content: <SmartImportPanel /> }]
            : []),
          { value: 'csv', label: 'CSV Wizard', content: <LegacyCsvImportWizard branchOverride={target} /> },
          { value: 'recipes', label: 'Recipes', content: <RecipeImportPanel /> },
          { value: 'templates', label: 'Templates', content: <ImportTemplates /> },
          { value: 'process', label: 'Process', content: <ImportProcess /> },
          { value: 'quality', label: 'Quality', content: <ImportQuality /> },
          {
            value: 'history',
            label: 'History',
            content: <ImportHistory tenantId={tenantId} branches={branches} />,
          },
        ]}
      />
    </>
  )
}
