import { copyText } from '@/shared/files'
import { notify } from '@/ui/layers/toast'

/** Where the browser keeps its clipboard to itself, support reads the text in the console. */
export async function copyLog(text: string, done: string): Promise<void> {
  if (await copyText(text)) {
    notify.success(done)
    return
  }
  console.info(text)
  notify.error('Clipboard unavailable — log printed to console')
}
