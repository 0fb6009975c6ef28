import { useQuery } from '@tanstack/react-query'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { ArticleTable } from './ArticleTable'
import { everyArticle, everyCategory } from './academyAdmin'
import { CategoryTable } from './CategoryTable'
import { ContentRefresh } from './ContentRefresh'

export default function AcademyAdminPage() {
  const [params, change] = useAddress()
  const articles = useQuery(everyArticle).data
  const categories = useQuery(everyCategory).data
  const counted = (name: string, rows?: readonly unknown[]) => (rows ? `${name} (${rows.length})` : name)
  return (
    <div className="grid gap-4">
      <PageHeader title="Academy Admin" subtitle="Manage help articles, guides, and tutorial content" />
      <ContentRefresh />
      <TabbedSections
        value={params.get('section') ?? 'articles'}
        onValueChange={(section) => change((now) => now.set('section', section))}
        tabs={[
          { value: 'articles', label: counted('Articles', articles), content: <ArticleTable /> },
          { value: 'categories', label: counted('Categories', categories), content: <CategoryTable /> },
        ]}
      />
    </div>
  )
}
