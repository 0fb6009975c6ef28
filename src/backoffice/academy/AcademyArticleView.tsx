import { ArrowLeft, Check, Clock } from 'lucide-react'
import { type MouseEvent, useEffect, useMemo, useState } from 'react'
import { Link } from 'react-router'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { PageHeading } from '@/ui/page/PageHeading'
import type { Article } from './academy'
import { ARTICLE_LOOK, articleHtml } from './articleHtml'
import { articleIconFor, typeIcon } from './icons'
import { type Picture, screenshotsFor, videoFrame, walkthroughVideoFor } from './media'
import { PicturePreview } from './PicturePreview'
import { useAcademyPath } from './useAcademyPath'

interface AcademyArticleViewProps {
  article: Article
  isCompleted: boolean
  isCompleting: boolean
  onComplete: () => void
  related: readonly Article[]
}

export function AcademyArticleView(props: AcademyArticleViewProps) {
  const { article, isCompleted, isCompleting, onComplete, related } = props
  const { title, slug, summary, tags } = article
  const pathTo = useAcademyPath()
  const [preview, setPreview] = useState<Picture | null>(null)
  // It is opened from far down a list.
  useEffect(() => {
    document.documentElement.scrollTop = 0
  }, [])
  const Icon = articleIconFor(slug, title)
  const TypeIcon = typeIcon(article.article_type)
  return (
    <div className="grid justify-items-start gap-3">
      <Button asChild variant="ghost" size="sm" className="-ml-3">
        <Link to={pathTo('article', null)}>
          <ArrowLeft aria-hidden />
          Back to Academy
        </Link>
      </Button>
      <div className="grid w-full grid-cols-1 gap-x-12 gap-y-8 lg:grid-cols-[minmax(0,48rem)_minmax(14rem,20rem)]">
        <article className="grid min-w-0 content-start gap-6">
          <header className="flex items-start gap-4 rounded-lg bg-muted p-4">
            <span className="grid size-12 shrink-0 place-items-center rounded-md bg-card text-muted-foreground">
              <Icon aria-hidden className="size-6" />
            </span>
            <div className="min-w-0">
              <PageHeading className="font-semibold text-xl leading-7">{title}</PageHeading>
              <p className="line-clamp-2 text-muted-foreground">{summary}</p>
            </div>
          </header>
          <p className="flex flex-wrap items-center gap-3 text-muted-foreground text-xs">
            <Badge variant="secondary">
              <TypeIcon aria-hidden />
              {article.article_type}
            </Badge>
            <span className="inline-flex items-center gap-1">
              <Clock aria-hidden className="size-3.5" />
              {article.read_time_minutes} min read
            </span>
            {isCompleted && (
              <Badge variant="success">
                <Check aria-hidden />
                Completed
              </Badge>
            )}
          </p>
          <ArticleVideo article={article} />
          <Walkthrough article={article} />
          <Screenshots pictures={screenshotsFor(slug, title)} onOpen={setPreview} />
          <ArticleBody content={article.content} onOpen={setPreview} />
          {tags.length > 0 && (
            <ul className="flex flex-wrap gap-1.5">
              {tags.map((tag) => (
                <li key={tag}>
                  <Badge variant="outline">{tag}</Badge>
                </li>
              ))}
            </ul>
          )}
          <footer className="border-t pt-4">
            {isCompleted ? (
              <p className="inline-flex items-center gap-2">
                <Check aria-hidden className="size-4 text-success" />
                You've completed this article
              </p>
            ) : (
              <Button disabled={isCompleting} onClick={onComplete}>
                <Check aria-hidden />
                Mark as Complete
              </Button>
            )}
          </footer>
        </article>
        {related.length > 0 && <RelatedArticles articles={related} />}
      </div>
      <PicturePreview picture={preview} onClose={() => setPreview(null)} />
    </div>
  )
}

function ArticleVideo({ article }: { article: Article }) {
  const address = videoFrame(article.video_url)
  if (!address) return null
  return (
    <iframe
      src={address}
      title={article.title}
      sandbox="allow-scripts allow-same-origin"
      allowFullScreen
      className="aspect-video w-full rounded-lg border"
    />
  )
}

function Walkthrough({ article }: { article: Article }) {
  const video = walkthroughVideoFor(article.slug, article.title)
  if (!video) return null
  return (
    <section className="grid gap-2">
      <h2 className="flex items-center gap-2 font-semibold">
        Video Walkthrough
        <Badge variant="secondary">Animated Guide</Badge>
      </h2>
      {/* biome-ignore lint/a11y/useMediaCaption: nobody speaks in them */}
      <video src={video.src} controls playsInline preload="metadata" className="w-full rounded-lg border">
        Your browser does not support the video tag.
      </video>
      <p className="text-muted-foreground text-xs">{video.title} — Step-by-step animated guide</p>
    </section>
  )
}

interface ScreenshotsProps {
  pictures: readonly Picture[]
  onOpen: (picture: Picture) => void
}

function Screenshots({ pictures, onOpen }: ScreenshotsProps) {
  if (pictures.length === 0) return null
  return (
    <section className="grid gap-2">
      <div className="flex items-baseline justify-between gap-4">
        <h2 className="font-semibold">What You'll See in the App</h2>
        <span className="text-muted-foreground text-xs">Click to enlarge</span>
      </div>
      <div className={cn('grid gap-3', pictures.length > 1 && 'sm:grid-cols-2')}>
        {pictures.map((picture) => (
          <button
            key={picture.src}
            type="button"
            onClick={() => onOpen(picture)}
            className="focus-ring relative overflow-hidden rounded-lg border text-left"
          >
            <img
              src={picture.src}
              alt=""
              loading="lazy"
              className="aspect-video w-full object-cover object-top"
            />
            <span className="absolute inset-x-0 bottom-0 bg-black/75 px-3 py-2 text-white text-xs">
              {picture.caption}
            </span>
          </button>
        ))}
      </div>
    </section>
  )
}

function ArticleBody({ content, onOpen }: { content: string | null; onOpen: (picture: Picture) => void }) {
  const html = useMemo(() => ({ __html: articleHtml(content) }), [content])
  function openPicture(event: MouseEvent) {
    const picture = (event.target as Element).closest('img')
    if (!picture) return
    // It may stand inside a link.
    event.preventDefault()
    onOpen({ src: picture.src, caption: picture.alt || 'Screenshot' })
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the picture is there to read as it is
    // biome-ignore lint/security/noDangerouslySetInnerHtml: it is cleaned
    <div className={ARTICLE_LOOK} onClick={openPicture} dangerouslySetInnerHTML={html} />
  )
}

function RelatedArticles({ articles }: { articles: readonly Article[] }) {
  const pathTo = useAcademyPath()
  return (
    <aside className="grid content-start gap-2">
      <h2 className="font-semibold">Related Articles</h2>
      {articles.map(({ id, slug, title, summary }) => {
        const Icon = articleIconFor(slug, title)
        return (
          <Link
            key={id}
            to={pathTo('article', id)}
            className="focus-ring flex items-start gap-3 shadow-card rounded-lg border bg-card p-3 shadow-card hover:bg-muted"
          >
            <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
            <span className="min-w-0">
              <span className="block font-medium">{title}</span>
              <span className="line-clamp-2 text-muted-foreground text-xs">{summary}</span>
            </span>
          </Link>
        )
      })}
    </aside>
  )
}
