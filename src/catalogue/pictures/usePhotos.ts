import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { isNoReply } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { PRODUCT_QUERIES } from '../products/products'
import { PHOTOS, type PhotoProduct, savePhoto } from './productPhotos'

/** Shows a new picture in the list at once. Read anew after each of forty, 10,000 products would hold up the next. */
export function useShownPicture(tenantId: string) {
  const client = useQueryClient()
  return (id: string, url: string | null) => {
    client.setQueriesData<PhotoProduct[]>({ queryKey: [PHOTOS, tenantId] }, (products) =>
      products?.map((product) => (product.id === id ? { ...product, image_url: url } : product)),
    )
    for (const key of PRODUCT_QUERIES) void client.invalidateQueries({ queryKey: [key] })
  }
}

/** A photo that was taken and isn't on its product yet. */
export interface WaitingPhoto {
  product: PhotoProduct
  file: File
  isSaving: boolean
}

/**
 * Photos taken one after the other: each is saved while the next one is taken. What finds no line, as in a cold store, is
 * kept and goes out when there is one again.
 */
export function usePhotos(onPicture: (id: string, url: string) => void) {
  const [waiting, setWaiting] = useState<ReadonlyMap<string, WaitingPhoto>>(new Map())
  useLeaveGuard(waiting.size > 0)

  const setOne = (id: string, photo: WaitingPhoto | null) =>
    setWaiting((before) => {
      const next = new Map(before)
      if (photo) next.set(id, photo)
      else next.delete(id)
      return next
    })

  async function save(product: PhotoProduct, file: File) {
    setOne(product.id, { product, file, isSaving: true })
    notify.dismiss(PHOTOS)
    try {
      onPicture(product.id, await savePhoto(product.id, file))
      setOne(product.id, null)
    } catch (error) {
      // Whatever isn't the line's fault would end the same way again.
      setOne(product.id, isNoReply(error) ? { product, file, isSaving: false } : null)
      notify.error(error, { id: PHOTOS })
    }
  }

  const saveAgain = useEffectEvent(() => {
    for (const { product, file, isSaving } of waiting.values()) if (!isSaving) void save(product, file)
  })
  useEffect(() => {
    const again = () => saveAgain()
    window.addEventListener('online', again)
    return () => window.removeEventListener('online', again)
  }, [])

  return { waiting, save }
}
