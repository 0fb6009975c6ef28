import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import type { Article } from '@/backoffice/academy/academy'
import { deleteRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { ArticleForm } from './ArticleForm'
import { everyArticle, everyCategory, REFRESH } from './academyAdmin'

export function ArticleTable() {
  const { data: articles, error, refetch } = useQuery(everyArticle)
  const { data: categories = [] } = useQuery(everyCategory)
  const [edited, edit] = useState<Article | 'new' | null>(null)
  const removing = useSave((id: string) => deleteRow('academy_articles', id), {
    success: 'Article deleted',
    refresh: REFRESH,
  })

  async function remove({ id, title }: Article) {
    const agreed = await confirm({
      title: `Delete “${title}”?`,
      consequence: 'Nobody can read it any more. To keep its text, edit it and take away “Published”.',
      action: 'Delete',
      destructive: true,
    })
    if (agreed) removing.mutate(id)
  }

  const columns = useMemo((): DataColumn<Article>[] => {
    const nameOf = new Map(categories.map(({ id, name }) => [id, name]))
    return [
      { key: 'title', header: 'Title', searchable: true },
      {
        key: 'category',
        header: 'Category',
        value: ({ category_id }) => nameOf.get(category_id),
        width: 200,
        hideOnPhone: true,
      },
      {
        key: 'levels',
        header: 'Portal Levels',
        value: ({ portal_levels }) => portal_levels.join(', '),
        width: 210,
        hideOnPhone: 'entirely',
      },
      { key: 'article_type', header: 'Type', width: 90, hideOnPhone: 'entirely' },
      {
        key: 'is_published',
        header: 'Status',
        width: 110,
        cell: ({ is_published }) =>
          is_published ? <State>Published</State> : <State needs="soon">Draft</State>,
      },
    ]
  }, [categories])
  const filters: DataFilter<Article>[] = [
    {
      key: 'is_published',
      label: 'Status',
      kind: 'choice',
      options: [
        { value: 'true', label: 'Published' },
        { value: 'false', label: 'Draft' },
      ],
    },
    {
      key: 'category_id',
      label: 'Category',
      kind: 'choice',
      options: categories.map(({ id, name }) => ({ value: id, label: name })),
    },
  ]
  return (
    <>
      <DataTable
        label="Articles"
        name="articles"
        rows={articles}
        error={error}
        onRetry={refetch}
        columns={columns}
        filters={filters}
        searchPlaceholder="Search title…"
        actions={
          <Button size="sm" onClick={() => edit('new')}>
            New Article
          </Button>
        }
        empty={{ title: 'No articles yet', action: { label: 'New Article', onClick: () => edit('new') } }}
        onRowClick={edit}
        rowMenu={(article) => [
          { label: 'Edit', onSelect: () => edit(article) },
          { label: 'Delete', destructive: true, onSelect: () => remove(article) },
        ]}
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)} className="max-w-3xl">
        <ArticleForm article={edited === 'new' ? undefined : (edited ?? undefined)} categories={categories} />
      </FormDialog>
    </>
  )
}
