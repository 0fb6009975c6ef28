import { type CSSProperties, useEffect } from 'react'
import { showFonts } from '@/core/portal/tenantTheme'
import { paintOf } from '@/core/portal/themePaint'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Alert } from '@/ui/page/Alert'
import type { BrandingValues } from './branding'
import { COLOURS } from './themeChoices'

/** Drawn by the style sheet itself, so that it shows what everybody will see. */
export function ThemePreview({ values }: { values: BrandingValues }) {
  const { variables, isDark, adjusted } = paintOf(values)
  const changed = COLOURS.flatMap(([field, label]) => (adjusted.includes(field) ? label : []))
  const { font_heading, font_body } = values
  useEffect(() => showFonts({ font_heading, font_body }), [font_heading, font_body])
  return (
    <>
      {changed.length > 0 && (
        <Alert className="mb-3">
          Shown in another shade, or nobody could read the text: {changed.join(', ')}.
        </Alert>
      )}
      <div
        data-theme
        style={variables as CSSProperties}
        className={cn('overflow-hidden rounded-lg border bg-background font-sans', isDark && 'dark')}
      >
        <div className="flex h-14 items-center gap-3 border-b bg-card px-4">
          {values.logo_url && <img src={values.logo_url} alt="" className="h-8 max-w-24 object-contain" />}
          <p className="truncate font-heading font-semibold">
            {values.business_display_name || 'Your Business'}
          </p>
        </div>
        <div className="grid gap-4 p-4 sm:grid-cols-[10rem_1fr]">
          <div className="rounded-lg border bg-sidebar p-3">
            <p className="font-medium text-muted-foreground text-xs">SIDEBAR</p>
            <ul className="mt-2 grid gap-1.5">
              {['Dashboard', 'Products', 'Orders'].map((item) => (
                <li key={item}>{item}</li>
              ))}
            </ul>
          </div>
          <div className="grid content-start gap-4">
            <div className="flex flex-wrap items-center gap-2">
              <Button tabIndex={-1}>Primary Button</Button>
              <Button tabIndex={-1} variant="outline">
                Secondary
              </Button>
              <Badge variant="success">Success</Badge>
              <Badge variant="warning">Warning</Badge>
            </div>
            <p className="rounded-lg border bg-card p-4">
              This is how your cards and content will look with the selected theme.
            </p>
          </div>
        </div>
      </div>
    </>
  )
}
