import type { Article, Category } from '@/backoffice/academy/academy'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { AcademyScreenshotCapture } from './AcademyScreenshotCapture'
import { articleSchema, NEW_ARTICLE, REFRESH, saveAcademyArticle } from './academyAdmin'
import { PortalLevels, TagsField } from './fields'

const TYPES = [
  { value: 'guide', label: 'Guide' },
  { value: 'video', label: 'Video' },
  { value: 'faq', label: 'FAQ' },
]

export function ArticleForm({ article, categories }: { article?: Article; categories: readonly Category[] }) {
  const form = useRecordForm({
    schema: articleSchema,
    record: article ?? NEW_ARTICLE,
    save: saveAcademyArticle(article?.slug),
    success: article ? 'Article updated' : 'Article created',
    refresh: REFRESH,
  })
  const { control, watch, setValue } = form
  return (
    <RecordForm form={form} title={article ? 'Edit Article' : 'New Article'}>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="title" label="Title" required>
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="category_id" label="Category" required>
          {(field) => (
            <Select
              {...field}
              placeholder="Select category"
              options={categories.map(({ id, name }) => ({ value: id, label: name }))}
            />
          )}
        </FormField>
        <FormField control={control} name="summary" label="Summary" className="sm:col-span-2">
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
      </div>
      <div className="grid grid-cols-3 gap-4">
        <FormField control={control} name="article_type" label="Type">
          {(field) => <Select {...field} options={TYPES} />}
        </FormField>
        <FormField control={control} name="read_time_minutes" label="Read Time (min)">
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
        <FormField control={control} name="sort_order" label="Sort Order">
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
      </div>
      <FormField control={control} name="video_url" label="Video URL (optional)">
        {(field) => (
          <Input
            {...field}
            type="url"
            autoComplete="off"
            placeholder="https://videos.example/watch?v=a1B2c3"
          />
        )}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="portal_levels" label="Portal Levels">
          {(field) => <PortalLevels {...field} />}
        </FormField>
        <FormField control={control} name="tags" label="Tags (comma-separated)">
          {(field) => <TagsField {...field} />}
        </FormField>
      </div>
      <FormCheckbox control={control} name="is_published" label="Published" />
      <div className="grid">
        <div className="z-10 justify-self-end">
          <AcademyScreenshotCapture
            folder={article?.slug || 'article'}
            onCaptured={(markdown) => setValue('content', watch('content') + markdown, { shouldDirty: true })}
          />
        </div>
        <FormField control={control} name="content" label="Content (Markdown)" className="sm:-mt-5">
          {(field) => <Textarea {...field} rows={12} className="field-sizing-fixed max-h-none font-mono" />}
        </FormField>
      </div>
    </RecordForm>
  )
}
