/*
 * Shows the button that starts generating the missing pictures, and the progress of that run. Both
 * components read the same `useBatchProgress`, which gives null while nothing runs, so they change
 * together although they can stand in different places on a page.
 */
import { LoaderCircle, Sparkles } from 'lucide-react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import { generateMissing, useBatchProgress } from './pictureBatch'
import type { PhotoProduct } from './productPhotos'

interface GenerateAllProps {
  products: readonly PhotoProduct[]
  tenantId: string
  onPicture: (id: string, url: string) => void
}

/**
 * While there is progress the button is disabled, so no second run can be started from it. The
 * number in brackets counts the products without an `image_url`: of 10 products with 7 pictures it
 * shows 3.
 */
export function GenerateAll({ products, tenantId, onPicture }: GenerateAllProps) {
  const progress = useBatchProgress()
  return (
    <Button
      variant="outline"
      disabled={progress !== null}
      onClick={() => void generateMissing(products, tenantId, onPicture)}
    >
      {progress ? (
        <>
          <LoaderCircle className="animate-spin" /> {progress.current}/{progress.total}
        </>
      ) : (
        <>
          <Sparkles /> AI Generate All ({count(products.filter((product) => !product.image_url).length)})
        </>
      )}
    </Button>
  )
}

export function BatchState() {
  const progress = useBatchProgress()
  if (!progress) return null
  const { current, total } = progress
  const text = `Generating image ${current} of ${total}…`
  return (
    <div role="status" className="grid gap-1.5">
      <p>{text}</p>
      <Progress label={text} value={current} max={total} />
      <p className="text-muted-foreground text-xs">
        Do not refresh or navigate away — this will stop the generation process.
      </p>
    </div>
  )
}
