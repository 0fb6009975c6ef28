import { usePortalContext } from '@/core/portal/PortalProvider'
import { PageHeader } from '@/ui/PageHeader'
import { TabbedSections } from '@/ui/TabbedSections'
import { RecipeImportPanel } from '../recipe-import/RecipeImportPanel'
import { SmartImportPanel } from '../recipe-import/SmartImportPanel'

const SMART = { value: 'smart', label: 'Smart Import', content: <SmartImportPanel /> }

const TABS = [{ value: 'recipes', label: 'Recipes', content: <RecipeImportPanel /> }]

export default function ImportModule() {
  const { isGlobalAdmin } = usePortalContext()
  return (
    <>
      <PageHeader title="Import Module" />
      {/* Who is an operator is known a moment later, and begins with a tab of his own. */}
      <TabbedSections key={String(isGlobalAdmin)} tabs={isGlobalAdmin ? [SMART, ...TABS] : TABS} />
    </>
  )
}
