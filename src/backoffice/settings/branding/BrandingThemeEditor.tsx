import { type ReactNode, useState } from 'react'
import type { Control } from 'react-hook-form'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { paintOf } from '@/core/portal/themePaint'
import { useAuth } from '@/core/session/AuthProvider'
import { Button } from '@/ui/Button'
import { type BoundField, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { FormSection } from '@/ui/page/Section'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useFaultInSight } from '@/ui/record/useFaultInSight'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  type Branding,
  type BrandingValues,
  brandingSchema,
  readBrandingAndTheme,
  saveBrandingAndTheme,
  shownBranding,
} from './branding'
import { LogoField } from './LogoField'
import { ThemePreview } from './ThemePreview'
import {
  COLOURS,
  DEFAULT_THEME_TOKENS,
  hexToHsl,
  hslToHex,
  THEME_FONTS,
  THEME_PRESETS,
  THEME_RADIUS_OPTIONS,
} from './themeChoices'

const TITLE = 'Branding & Theme'

export default function BrandingThemeEditor() {
  const { tenantId } = usePortalContext().context
  const userId = useAuth().user?.id
  if (!tenantId || !userId) return null
  return (
    <RecordPage
      id={tenantId}
      name="branding"
      title={TITLE}
      queryKey={['tenant_themes', userId]}
      read={(id) => readBrandingAndTheme(id, userId)}
    >
      {(found) => found && <BrandingForm branding={found} />}
    </RecordPage>
  )
}

const TABS = ['Branding', 'Colors', 'Typography', 'Preview'] as const

function Part({ name, children }: { name: (typeof TABS)[number]; children: ReactNode }) {
  return (
    <TabsContent value={name} asChild>
      <section>{children}</section>
    </TabsContent>
  )
}

function BrandingForm({ branding }: { branding: Branding }) {
  const { mayChange } = branding
  const [tab, setTab] = useState<string>(TABS[0])
  const [logos] = useState(() => new Map<string, File>())
  const form = useRecordForm({
    schema: brandingSchema,
    record: shownBranding(branding),
    save: saveBrandingAndTheme(branding, logos),
    success: 'Branding & theme saved — changes will apply instantly across all portals',
    failure: 'Failed to save',
    // By the last one a till in this browser shows the name and the logo.
    refresh: ['tenant_themes', 'customers', 'customer-branding'],
  })
  const { control } = form
  const values = form.watch()
  useFaultInSight(control, (names) => setTab(names.has('business_display_name') ? 'Branding' : 'Colors'))

  function choose(theme: Partial<BrandingValues>) {
    for (const [field, value] of Object.entries(theme)) {
      form.setValue(field as keyof BrandingValues, value, { shouldDirty: true, shouldValidate: true })
    }
  }

  function addressOf(file: File): string {
    const address = URL.createObjectURL(file)
    logos.set(address, file)
    return address
  }

  return (
    <Tabs value={tab} onValueChange={setTab} className="contents">
      <RecordForm
        form={form}
        title={TITLE}
        subtitle={!mayChange && 'Only administrators of the whole company can change them'}
        readOnly={!mayChange}
        saveLabel="Save Branding & Theme"
        savingLabel="Saving…"
        tabs={
          <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
            {TABS.map((name) => (
              <TabsTrigger key={name} value={name}>
                {name}
              </TabsTrigger>
            ))}
          </TabsList>
        }
      >
        <Part name="Branding">
          <FormSection
            title="Terminal Branding"
            note="Configure how your business appears on POS terminals and portals"
          >
            <FormField
              control={control}
              name="business_display_name"
              label="Business Display Name"
              className="sm:col-span-6"
            >
              {(field) => <Input {...field} placeholder="Enter business name" />}
            </FormField>
            <FormField
              control={control}
              name="logo_url"
              label="Business Logo"
              className="sm:col-span-6"
              hint={
                mayChange && (
                  <>
                    Max 2MB — PNG, JPG, or SVG. You can also <b>paste</b> (Ctrl+V) or <b>drag & drop</b> an
                    image.
                  </>
                )
              }
            >
              {(field) => <LogoField {...field} disabled={!mayChange} addressOf={addressOf} />}
            </FormField>
          </FormSection>
        </Part>
        <Part name="Colors">
          <FormSection title="Quick Presets">
            <div className="flex flex-wrap gap-2 sm:col-span-6">
              {THEME_PRESETS.map(({ name, colours }) => (
                <Button key={name} variant="outline" onClick={() => choose(colours)}>
                  <span
                    aria-hidden
                    className="size-4 rounded-full"
                    style={{ background: `hsl(${colours.primary_hsl})` }}
                  />
                  {name}
                </Button>
              ))}
            </div>
          </FormSection>
          <FormSection title="Custom Colors">
            <ThemeColours control={control} values={values} />
            <FormField control={control} name="radius" label="Border Radius" className="sm:col-span-3">
              {(field) => <Select {...field} options={THEME_RADIUS_OPTIONS} />}
            </FormField>
            <Button
              variant="outline"
              className="justify-self-start sm:col-span-6"
              onClick={() => {
                choose(DEFAULT_THEME_TOKENS)
                notify.info('Reset to platform defaults — save to apply')
              }}
            >
              Reset
            </Button>
          </FormSection>
        </Part>
        <Part name="Typography">
          <FormSection title="Fonts" note="Choose fonts for headings and body text (Google Fonts)">
            <FormField control={control} name="font_heading" label="Heading Font" className="sm:col-span-3">
              {(field) => <Select {...field} options={THEME_FONTS} />}
            </FormField>
            <FormField control={control} name="font_body" label="Body Font" className="sm:col-span-3">
              {(field) => <Select {...field} options={THEME_FONTS} />}
            </FormField>
          </FormSection>
        </Part>
        <Part name="Preview">
          <div className="max-w-[51rem] py-5">
            <h2 className="mb-3 font-semibold">Theme Preview</h2>
            <ThemePreview values={values} />
          </div>
        </Part>
      </RecordForm>
    </Tabs>
  )
}

interface ThemeColoursProps {
  control: Control<BrandingValues>
  values: BrandingValues
}

function ThemeColours({ control, values }: ThemeColoursProps) {
  const { adjusted } = paintOf(values)
  return COLOURS.map(([name, label]) => (
    <FormField
      key={name}
      control={control}
      name={name}
      label={label}
      hint={adjusted.includes(name) && 'Shown in another shade, so that text can be read'}
      className="sm:col-span-3"
    >
      {(field) => <ColourField {...field} label={label} />}
    </FormField>
  ))
}

function ColourField({ label, ref, ...field }: BoundField<string> & { label: string }) {
  return (
    <div className="flex gap-2">
      <Input
        type="color"
        aria-label={`Pick ${label}`}
        className="w-14 shrink-0 cursor-pointer p-1"
        value={hslToHex(field.value)}
        onValueChange={(hex) => field.onValueChange(hexToHsl(hex))}
      />
      <Input {...field} ref={ref} autoComplete="off" placeholder="H S% L%" className="tabular-nums" />
    </div>
  )
}
