import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import type { A4Document } from './a4Document'

/** Three times what 50 mm of paper show at 100 dots an inch. */
const LOGO_WIDTH = 600

/** Null where its server keeps it to itself: the document then goes without it. */
async function logoPicture(url: string): Promise<string | null> {
  try {
    const image = new Image()
    image.crossOrigin = 'anonymous'
    image.src = url
    await image.decode()
    const canvas = document.createElement('canvas')
    canvas.width = Math.min(LOGO_WIDTH, image.naturalWidth)
    canvas.height = Math.round((canvas.width * image.naturalHeight) / image.naturalWidth)
    const context = canvas.getContext('2d')!
    context.fillStyle = '#ffffff'
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/jpeg', 0.9)
  } catch (error) {
    console.warn('[email] The logo could not be read:', error)
    return null
  }
}

type Mail = Omit<FunctionInput<'send-document-email'>, 'logo' | 'docType'>

/**
 * Mails the document, as a PDF unless the mail itself shall hold it. The server draws it from its own rows, and says
 * whether the PDF went along.
 */
export async function mailDocument(paper: A4Document, mail: Mail): Promise<boolean> {
  const { logo_url } = paper.layout
  const logo = logo_url && mail.attachPdf !== false ? await logoPicture(logo_url) : null
  const { attachedPdf } = await callServerFunction(
    'send-document-email',
    { ...mail, docType: paper.doc_type, logo },
    { fallback: 'Failed to send email' },
  )
  return attachedPdf
}
