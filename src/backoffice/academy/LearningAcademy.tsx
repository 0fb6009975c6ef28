import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { Input } from '@/ui/fields/Input'
import { Progress } from '@/ui/figures/Progress'
import { CARD } from '@/ui/ground'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { AcademyArticleView } from './AcademyArticleView'
import { ArticleList } from './ArticleList'
import {
  academyQuery,
  findArticles,
  markArticleComplete,
  progressOf,
  progressQuery,
  relatedTo,
  visibleAt,
} from './academy'
import { CategoryGrid } from './CategoryGrid'
import { typeIcon } from './icons'

const WHAT = 'guides, tutorials, and help articles to master Tillora'
const NOBODY: ReadonlySet<string> = new Set()

const TYPES = [
  { value: 'all', label: 'All' },
  { value: 'guide', label: 'Guides', Icon: typeIcon('guide') },
  { value: 'video', label: 'Videos', Icon: typeIcon('video') },
  { value: 'faq', label: 'FAQs', Icon: typeIcon('faq') },
]

export default function LearningAcademy() {
  const { data, error, refetch } = useQuery(academyQuery)
  if (data) return <LoadedAcademy academy={data} />
  return (
    <>
      <PageHeader title="Learning Academy" subtitle={`G${WHAT.slice(1)}`} />
      {error ? (
        <LoadError what="The articles" error={error} onRetry={refetch} />
      ) : (
        <p role="status" className="mt-6 text-muted-foreground">
          Loading articles...
        </p>
      )}
    </>
  )
}

function LoadedAcademy({ academy }: { academy: Parameters<typeof visibleAt>[1] }) {
  const userId = useAuth().user?.id
  const { context } = usePortalContext()
  const { data: completed = NOBODY } = useQuery(progressQuery(userId))
  const completing = useSave(markArticleComplete(userId), {
    failure: 'Could not mark this article as complete',
    refresh: ['academy_progress'],
  })
  const [text, setText] = useState('')
  const [params] = useSearchParams()
  const [, change] = useAddress()

  const { categories, articles } = visibleAt(context.type, academy)
  const open = articles.find(({ id }) => id === params.get('article'))
  if (open) {
    return (
      <AcademyArticleView
        key={open.id}
        article={open}
        isCompleted={completed.has(open.id)}
        isCompleting={completing.isPending}
        onComplete={() => completing.mutate(open.id)}
        related={relatedTo(open, articles)}
      />
    )
  }

  const type = TYPES.find(({ value }) => value === params.get('type'))?.value ?? 'all'
  const category = categories.find(({ id }) => id === params.get('category'))
  const overall = progressOf(articles, completed)
  return (
    <div className="grid gap-4">
      <PageHeader title="Learning Academy" subtitle={`${overall.total} ${WHAT}`} />
      <div className={`grid gap-2 p-3 ${CARD}`}>
        <p className="flex justify-between gap-4">
          <span className="font-semibold">Your Progress</span>
          <span className="text-muted-foreground tabular-nums">
            {overall.done} / {overall.total} completed
          </span>
        </p>
        <Progress label="Articles completed" value={overall.percent} />
      </div>
      <Tabs value={type} onValueChange={(next) => change((now) => now.set('type', next))}>
        <div className="flex flex-wrap items-center gap-2">
          <Input
            type="search"
            aria-label="Search articles, guides, and tutorials"
            placeholder="Search articles, guides, and tutorials..."
            className="max-w-sm grow basis-60"
            value={text}
            onValueChange={setText}
          />
          <TabsList>
            {TYPES.map(({ value, label, Icon }) => (
              <TabsTrigger key={value} value={value}>
                {Icon && <Icon aria-hidden className="max-sm:hidden" />}
                {label}
              </TabsTrigger>
            ))}
          </TabsList>
        </div>
        <TabsContent value={type}>
          {!text && !category && type === 'all' ? (
            <CategoryGrid categories={categories} articles={articles} completed={completed} />
          ) : (
            <ArticleList
              category={category}
              articles={findArticles(articles, { text, type, categoryId: category?.id ?? null })}
              completed={completed}
            />
          )}
        </TabsContent>
      </Tabs>
    </div>
  )
}
