import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

export interface RefreshReply {
  /** How many articles the whole run covers. */
  total?: number
  results?: { status: 'ok' | 'created' | 'exists' | 'skipped' | 'error'; title?: string; slug?: string }[]
  done?: boolean
  next_offset?: number | null
}

/** Articles are worded by people until a model's service does it: none comes with Tillora. */
export const articleRefresh = () =>
  serverFunction({
    access: { roles: ['super_admin', 'global_admin'] },
    input: z.object({ batch_size: z.int().min(1), offset: z.int().min(0) }),
    async run(): Promise<RefreshReply> {
      throw new Refusal('No AI model is connected to this platform, so no article was written.')
    },
  })
