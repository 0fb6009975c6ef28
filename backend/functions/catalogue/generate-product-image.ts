/*
 * Asks a drawing model for a picture of a product and stores the result. The caller's right to
 * change products is checked first, so a refused caller never reaches the model. The picture that
 * ask returns comes back to run as call.answer, where the AI call is noted and the file is put
 * into the product-images store. The answer holds only the URL: no product row is written here,
 * even when a productId is given.
 */
import { z } from 'zod'
import { drawByModel, noModel } from '../assistant/askModel'
import { modelOf } from '../assistant/model'
import { noteAiCall } from '../runtime/aiCalls'
import { serverFunction } from '../runtime/define'
import { mustKeepProducts } from './productKeepers'

const text = z.string().max(2000).nullish()

/** Has a picture drawn of a product. No product shows it yet. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    productName: z.string().trim().min(1, 'Product name is required to generate an image').max(200),
    productDescription: text,
    productId: z.uuid().nullish(),
    categoryName: text,
    departmentName: text,
    brand: text,
    tenant_id: z.uuid().nullish(),
  }),
  async ask({ input, setting, inTransaction }): Promise<Blob> {
    await inTransaction((call) => mustKeepProducts(call, input.tenant_id))
    const model = modelOf(setting)
    // Models that answer draw nothing, and those that draw don't answer.
    const name = setting('ASSISTANT_PICTURE_MODEL')
    if (!model || !name) throw noModel('no picture can be drawn')
    const { productName, productDescription, categoryName, departmentName, brand } = input
    // Parts that are null or empty drop out at the join. The department counts only where there is
    // no category: category Burgers in department Mains gives "Sold under: Burgers".
    const about = [
      productDescription,
      brand && `Brand: ${brand}`,
      (categoryName || departmentName) && `Sold under: ${categoryName || departmentName}`,
    ]
    return drawByModel(
      { ...model, name },
      `A photo for the menu of a till: ${productName}. ${about.filter(Boolean).join('. ')}\n` +
        'The product alone, whole, in the middle, on a plain light ground. No text, no people, no hands.',
    )
  },
  async run(call) {
    const { productId, tenant_id: tenantId } = call.input
    const picture = call.answer as Blob
    await noteAiCall(call, 'generate-product-image', tenantId)
    // The random part keeps a second picture of the same product from taking the first one's path.
    // A type of image/png gives the ending png.
    const path = `${productId ?? Date.now()}-${crypto.randomUUID().slice(0, 8)}.${picture.type.split('/')[1]}`
    return { success: true, imageUrl: await call.storeFile('product-images', path, picture) }
  },
})
