/*
 * Checks a patch of app settings field by field and hands it to `changeSettings`, which gets the
 * rest of the call along with it. The helpers build the checks for text, so that each message
 * starts with the label of its field. Fields left out of the patch stay out of it.
 */
import { z } from 'zod'
import { isHexColour, isWebAddress } from '../../../src/patrons/app/settingRules'
import { isEmailAddress } from '../../../src/shared/emailAddress'
import { centreAction } from './action'
import { changeSettings } from './changeSettings'

/**
 * Trimmed before it is measured, so blanks at the ends don't count towards the limit. Null is
 * allowed.
 */
const text = (label: string, most = 200) =>
  z.string().trim().max(most, `${label}: at most ${most} characters`).nullable()

/**
 * Null and empty text skip the check, so that an optional value can be cleared. Without a `most`
 * of its own a field falls back to the 200 characters of `text`.
 */
const checked = (label: string, isRight: (text: string) => boolean, most?: number) =>
  text(label, most).refine((value) => !value || isRight(value), `${label}: this can’t be used`)
const address = (label: string) => checked(label, isWebAddress, 1000)
const colour = (label: string) => checked(label, isHexColour)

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
        support_email: checked('Support email', isEmailAddress),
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
    await changeSettings(call, 'settings.saved', fields.patch)
    return {}
  },
})
