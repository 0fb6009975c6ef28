/*
 * Builds a small HTML page of sample lines, each in a paragraph with its own alignment, and hands
 * it to the hidden print frame. It takes the browser's way of printing, not the ESC/POS commands.
 */
import { escapeHtml } from '@/shared/html'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { formatReceiptDate } from '../escpos/lines'
import { VENDOR } from '../vendor'

/**
 * Both rules are 32 characters long whatever receipt width is set.
 */
const THICK = '='.repeat(32)
const THIN = '-'.repeat(32)

/** Shows on paper whether a printer is set up well: its letters, its width and its edges. */
export function printTestPage(printerName: string, model: string): void {
  const lines = [
    THICK,
    'TILLORA',
    'PRINTER TEST PAGE',
    THICK,
    `Printer: ${printerName}`,
    `Model: ${model}`,
    `Date: ${formatReceiptDate(new Date())}`,
    THIN,
    'CHARACTER TEST:',
    'ABCDEFGHIJKLMNOPQRSTUVWXYZ',
    'abcdefghijklmnopqrstuvwxyz',
    '0123456789 !@#$%&*()',
    THIN,
    'ALIGNMENT TEST:',
    'LEFT ALIGNED',
    'CENTER ALIGNED',
    'RIGHT ALIGNED',
    THIN,
    'R 123.45',
    'Font Size Test',
    THIN,
    'Print test successful',
    `Software driven by ${VENDOR.name}`,
  ]
  // Only the two lines that read exactly LEFT ALIGNED or RIGHT ALIGNED match; the word found
  // becomes the CSS value. All others, CENTER ALIGNED included, give undefined and are centred.
  const alignOf = (line: string) => /^(LEFT|RIGHT) ALIGNED$/.exec(line)?.[1]?.toLowerCase() ?? 'center'
  // The printer's name and model come from the caller, so a < or & in them must be escaped to
  // print as text.
  const paragraphs = lines.map((line) => `<p style="text-align:${alignOf(line)}">${escapeHtml(line)}</p>`)
  printHtmlInHiddenFrame(`<!doctype html><html><head><meta charset="utf-8">
<title>Test Print - ${escapeHtml(printerName)}</title><style>
@page { size: 80mm auto; margin: 0 }
body { width: 72mm; margin: 10mm auto; padding: 4px; font: 12px monospace; text-align: center }
p { margin: 2px 0 }
</style></head><body>${paragraphs.join('')}</body></html>`)
}
