import { expect, test } from 'vitest'
import { mapOf } from './PaymentMethodMap'
import { type LinkResult, linkReport, withLink } from './productLinks'
import { lastDayFile } from './storeActivity'

const found: LinkResult = {
  summary: {
    wcTotal: 2,
    wcLinkableTotal: 2,
    simpleCount: 2,
    variationsExpanded: 0,
    variableParents: 0,
    posTotal: 5,
    matched: 1,
    unmatched: 1,
    alreadyLinked: 0,
  },
  matched: [{ wcId: 7, wcName: 'Cola', wcSku: 'C1', posName: 'Cola 330 ml', via: 'sku' }],
  unmatched: [{ wcId: 8, wcName: '12" pizza', wcSku: null, wcParentId: null }],
  dryRun: true,
}

test('reports what would be linked, and takes in what is linked by hand', () => {
  expect(linkReport(found).split('\n')).toEqual([
    '"Status","WC ID","WC Name","WC SKU","Tillora Name","Matched via"',
    '"Would link","7","Cola","C1","Cola 330 ml","sku"',
    '"Unmatched","8","12"" pizza","","",""',
  ])
  const { summary, matched, unmatched } = withLink(found, found.unmatched[0]!, 'Pizza')
  expect(summary).toMatchObject({ matched: 2, unmatched: 0 })
  expect(matched[0]).toMatchObject({ posName: 'Pizza', via: 'name' })
  expect(unmatched).toEqual([])
})

test('stores one tender for each method, that of the lower line', () => {
  expect(
    mapOf([
      { method: 'cod', tender: 'card' },
      { method: '  ', tender: 'cash' },
      { method: 'COD', tender: 'eft' },
      { method: ' cod ', tender: 'cash' },
    ]),
  ).toEqual({ cod: 'cash', COD: 'eft' })
})

test('writes the calls of a day as other programs read them', () => {
  expect(lastDayFile([{ operation: 'orders.changed', total: 3, success: 2, latency: 120.4 }])).toBe(
    'operation,total,success,error_rate,avg_latency_ms\norders.changed,3,2,33.3%,120',
  )
})
