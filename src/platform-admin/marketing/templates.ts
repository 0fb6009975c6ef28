/*
 * Reads, checks, pauses and sends the e-mail templates of the trial period, and builds the preview
 * of one. Templates come ordered by trial day, those without a day last, and by age within a day.
 * Saving a switch goes through updateExpected, while sending at once is left to a server function.
 */
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { type Row, updateExpected } from '@/core/writes'
import { z } from '@/shared/zod'

export type Template = Row<'marketing_email_templates'>

export const trialTemplates = {
  queryKey: ['marketing_email_templates', 'all'],
  async queryFn() {
    const { data } = await backendClient
      .from('marketing_email_templates')
      .select()
      .order('trial_day', { nullsFirst: false })
      .order('created_at')
      .throwOnError()
    return data
  },
}

const LAST_DAY = 60
const needed = z.string().check(z.trim(), z.minLength(1, 'Name, subject and body are required'))

export const templateSchema = z.object({
  name: needed,
  trial_day: z.nullable(z.int().check(z.minimum(1), z.maximum(LAST_DAY))),
  subject: needed,
  body_html: needed,
  is_active: z.boolean(),
})

export const NEW_TEMPLATE = { trial_day: 1, is_active: true }

/**
 * The new state is the opposite of the row handed in, not of what is stored at that moment.
 */
export const pauseOrResume = ({ id, is_active }: Template) =>
  updateExpected('marketing_email_templates', id, {}, { is_active: !is_active })

/** Gives how many companies got it now. */
export async function sendNow({ id }: Template): Promise<number> {
  const { processed } = await callServerFunction(
    'run-trial-drip-emails',
    { template_id: id },
    { fallback: 'Send failed' },
  )
  return processed
}

const UNWANTED = 'script, iframe, object, embed, form, link, meta, base'

/** A page of its own for a frame that runs no scripts. */
export function previewOf({ body_html }: Pick<Template, 'body_html'>): string {
  // A document parsed this way is not shown and runs no scripts, so the template can be altered
  // before a frame gets it.
  const page = new DOMParser().parseFromString(body_html, 'text/html')
  for (const element of page.querySelectorAll(UNWANTED)) element.remove()
  for (const element of page.querySelectorAll('*')) {
    // The attributes are copied first: the list is live, and removing one while walking through it
    // would skip the next.
    for (const { name } of [...element.attributes]) if (/^on/i.test(name)) element.removeAttribute(name)
  }
  page.body.style.fontFamily = 'sans-serif'
  return page.documentElement.outerHTML
}
