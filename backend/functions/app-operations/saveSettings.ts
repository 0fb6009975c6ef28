import { z } from 'zod'
import { centreAction } from './action'
import { changeSettings } from './changeSettings'

const text = (label: string, most = 200) =>
  z.string().trim().max(most, `${label}: at most ${most} characters`).nullable()

/** Opened and shown on the phones of members. */
const address = (label: string) =>
  text(label, 1000).refine(
    (value) => !value || /^https?:\/\/[^\s/]/i.test(value),
    `${label}: an address begins with https://`,
  )

const colour = (label: string) =>
  text(label).refine((value) => !value || /^#[\da-f]{6}$/i.test(value), `${label}: write a colour as #3b82f6`)

/** How the members' app looks and what it offers. */
export default centreAction({
  right: 'manage_patron_app_settings',
  fields: z.object({
    /** Only what was changed. */
    patch: z
      .object({
        app_display_name: text('App display name'),
        app_description: text('App description', 5000),
        logo_url: address('Logo URL'),
        splash_image_url: address('Splash image URL'),
        primary_color: colour('Primary colour'),
        accent_color: colour('Accent colour'),
        terms_url: address('Terms URL'),
        privacy_url: address('Privacy URL'),
        support_email: text('Support email').refine(
          (value) => !value || z.email().safeParse(value).success,
          'Support email: this is no e-mail address',
        ),
        support_phone: text('Support phone'),
        app_status: z.enum(['draft', 'review', 'live', 'suspended']),
        loyalty_enabled: z.boolean(),
        online_ordering_enabled: z.boolean(),
        push_notifications_enabled: z.boolean(),
        dependent_profiles_enabled: z.boolean(),
        qr_member_code_enabled: z.boolean(),
      })
      .partial(),
  }),
  async run({ fields, ...call }) {
    return { settings: await changeSettings(call, 'settings.saved', fields.patch) }
  },
})
