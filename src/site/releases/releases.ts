import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { type Row, saveRow, updateExpected } from '@/core/writes'

export type Release = Row<'releases'>

/** Whoever publishes a release gets its notice too. */
export const RELEASE_QUERIES = ['releases', 'notifications']

const BUILD = 'deploy-'

/** 2.4.0 is shown as v2.4.0, and deploy-481 as Build 481. */
export const releaseVersionLabel = (version: string): string =>
  version.startsWith(BUILD) ? `Build ${version.slice(BUILD.length)}` : `v${version}`

export const changelogQuery = queryOptions({
  queryKey: ['releases', 'changelog'],
  async queryFn() {
    const { data } = await backendClient
      .from('releases')
      .select('id, version, title, summary, notes, published_at')
      .eq('is_published', true)
      .order('published_at', { ascending: false })
      .throwOnError()
    return data
  },
})

/** Drafts too, for operators. */
export const allReleasesQuery = queryOptions({
  queryKey: ['releases', 'editor'],
  async queryFn() {
    const { data } = await backendClient
      .from('releases')
      .select('*')
      .order('created_at', { ascending: false })
      .throwOnError()
    return data
  },
})

/** People are told of a release when it is first published, and never again. */
export const isAnnounced = ({ published_at }: Pick<Release, 'published_at'>): boolean => published_at !== null

export const saveRelease = saveRow('releases')

export const publishRelease = ({ id }: Release) => updateExpected('releases', id, {}, { is_published: true })
