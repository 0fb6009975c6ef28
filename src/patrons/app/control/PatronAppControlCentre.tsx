import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { tabPath } from '@/frame/tabs/officePage'
import { PartsHeader } from '@/frame/tabs/PartsHeader'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { LoadError } from '@/ui/page/LoadError'
import { appSettingsOf, COMPANIES, type Company } from './appSettings'
import { CONTROL_SECTIONS } from './controlSections'

/** What the operator does with the members' apps of all companies, one at a time. */
export default function PatronAppControlCentre({ section }: { section: string }) {
  const navigate = useNavigate()
  const { data: companies, error, refetch } = useQuery(COMPANIES)
  const [chosenId, setChosenId] = useState<string>()
  const company = companies?.find(({ id }) => id === chosenId) ?? companies?.[0]
  const open = CONTROL_SECTIONS.find((each) => each.section === section) ?? CONTROL_SECTIONS[0]!
  if (error && !companies) return <LoadError what="The customers" error={error} onRetry={refetch} />
  if (!companies) return <PageSkeleton />
  return (
    <>
      <PartsHeader
        title="App Operations (All Customers)"
        subtitle={
          <span className="max-lg:hidden">
            Global Admin control centre for the customer mobile app: configuration, ordering, wallets, push,
            and rollout.
          </span>
        }
        actions={
          <SearchSelect
            aria-label="Customer / Franchisor"
            placeholder="Select customer"
            className="w-60 max-sm:w-40"
            options={companies.map(({ id, name }) => ({ value: id, label: name }))}
            value={company?.id}
            onValueChange={setChosenId}
          />
        }
        tab="patron-app-management"
        parts={CONTROL_SECTIONS.map(({ section, label }) => ({ value: section, label }))}
        value={open.section}
        onValueChange={(next) => {
          const page = CONTROL_SECTIONS.find((each) => each.section === next)?.page
          navigate(tabPath(`patron-app-${page}`))
        }}
      />
      {company && <OfCompany key={company.id} company={company} Content={open.Content} />}
    </>
  )
}

interface OfCompanyProps {
  company: Company
  Content: (typeof CONTROL_SECTIONS)[number]['Content']
}

function OfCompany({ company, Content }: OfCompanyProps) {
  const { data: settings, error, refetch } = useQuery(appSettingsOf(company.id))
  if (settings !== undefined) {
    return (
      <div className="flex grow flex-col gap-4">
        <Content company={company} settings={settings} />
      </div>
    )
  }
  return error ? <LoadError what="The app settings" error={error} onRetry={refetch} /> : <PageSkeleton />
}
