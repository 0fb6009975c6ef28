import { useEffect, useState } from 'react'
import { ReportExportRegistry } from '@/reports/output/exportRegistry'
import { PeriodPresetPicker } from '@/reports/output/PeriodPresetPicker'
import { generationTime } from '@/reports/output/paperLook'
import { periodPresetRange } from '@/reports/output/periodPresets'
import { ReportActions } from '@/reports/output/ReportActions'
import { ReportChart } from '@/reports/output/ReportChart'
import { ReportLoading } from '@/reports/output/ReportLoading'
import { ReportView } from '@/reports/output/ReportView'
import { day } from '@/shared/officeText'
import { Page } from '@/ui/gallery/reference/Frame'
import { count, money, sum } from '@/ui/gallery/reference/figures'
import { PageHeader } from '@/ui/PageHeader'
import { Section } from '@/ui/Section'
import { Table, TableBody, TableCell, TableFooter, TableHead, TableHeader, TableRow } from '@/ui/Table'

const DEPARTMENTS = ['Butchery', 'Fruit and vegetables', 'Dairy', 'Dry goods', 'Bakery', 'Cold drinks']
const ROWS = DEPARTMENTS.map((department, place) => ({
  department,
  sales: 214_386.4 / (place + 1),
  refunds: -1_286.35 * (place % 3),
  units: 2_914 + 731 * place,
}))
const HOURS = ['8', '9', '10', '11', '12', '13', '14', '15', '16', '17']
const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'].map((day, row) => ({
  day,
  ...Object.fromEntries(HOURS.map((hour, place) => [hour, ((row + 2) * (place + 3) * 137) % 2_900])),
}))
const SERIES = [
  { key: 'sales', label: 'Sales' },
  { key: 'refunds', label: 'Refunds' },
]
const ID = 'report-sample'

/** More rows than a page of paper holds. */
const RECEIPTS = Array.from({ length: 1_200 }, (_, place) => ({
  at: `2027-01-${String((place % 28) + 1).padStart(2, '0')}`,
  cashier: ['Lerato Khumalo', 'Ṱhaḓo Nemavhola', 'Zoë van Wyk'][place % 3]!,
  amount: ((place * 7_919) % 250_000) / 100,
}))

function useRegistered(period: string) {
  useEffect(() => {
    ReportExportRegistry.setMeta(ID, {
      title: 'Sales by department',
      subtitle: 'Without VAT, less refunds',
      organisation: 'Kloof Street Grocers',
      branch: 'Sea Point',
      period,
      generatedAt: generationTime(),
      brandLogo: '/icons/icon-192.png',
    })
    ReportExportRegistry.setTable('departments', {
      columns: [
        { key: 'department', label: 'Department' },
        { key: 'sales', label: 'Sales', currency: true },
        { key: 'refunds', label: 'Refunds', currency: true },
        { key: 'units', label: 'Units', numeric: true, total: true },
      ],
      rows: ROWS,
      rowNumbers: true,
      showTotals: true,
    })
    ReportExportRegistry.setTable('receipts', {
      caption: 'All cashiers',
      columns: [
        { key: 'at', label: 'Day' },
        { key: 'cashier', label: 'Cashier' },
        { key: 'amount', label: 'Amount', currency: true },
      ],
      rows: RECEIPTS,
      rowNumbers: true,
      showTotals: true,
    })
  }, [period])
}

function Departments() {
  return (
    <Table>
      <TableHeader>
        <TableRow>
          <TableHead className="pl-0">Department</TableHead>
          <TableHead numeric>Sales</TableHead>
          <TableHead numeric>Refunds</TableHead>
          <TableHead numeric className="pr-0">
            Units
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {ROWS.map(({ department, sales, refunds, units }) => (
          <TableRow key={department} className="border-hairline">
            <TableCell className="pl-0">{department}</TableCell>
            <TableCell numeric>{money(sales)}</TableCell>
            <TableCell numeric>{money(refunds)}</TableCell>
            <TableCell numeric className="pr-0">
              {count(units)}
            </TableCell>
          </TableRow>
        ))}
      </TableBody>
      <TableFooter className="border-foreground/60">
        <TableRow>
          <TableCell className="pl-0">Total</TableCell>
          <TableCell numeric>{money(sum(ROWS.map(({ sales }) => sales)))}</TableCell>
          <TableCell numeric>{money(sum(ROWS.map(({ refunds }) => refunds)))}</TableCell>
          <TableCell numeric className="pr-0">
            {count(sum(ROWS.map(({ units }) => units)))}
          </TableCell>
        </TableRow>
      </TableFooter>
    </Table>
  )
}

const chart = { data: ROWS, xKey: 'department', currency: true, height: 260 }

/** Period, charts and paper of a report, each as the reports use it. */
export function ReportOutput() {
  const [period, setPeriod] = useState(() => periodPresetRange('mtd'))
  useRegistered(`${day(period.from)} – ${day(period.to)}`)
  return (
    <Page className="gap-4">
      <PageHeader
        title="Report output"
        actions={<ReportActions printContainerId={ID} reportTitle="Sales by department" />}
      />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <PeriodPresetPicker {...period} compact onChange={(from, to) => setPeriod({ from, to })} />
        <ReportActions compact className="ml-auto" />
      </div>
      <div id={ID} className="grid grid-cols-1 gap-6">
        <Section title="Departments">
          <div data-report-table-id="departments">
            <ReportView
              storageKey="sample"
              chartTitle="Sales and refunds"
              chart={<ReportChart type="bar" series={SERIES} {...chart} />}
              table={<Departments />}
            />
          </div>
        </Section>
        <Section title="Receipts">
          <p data-report-table-id="receipts">{count(RECEIPTS.length)} on paper</p>
        </Section>
      </div>
      <div className="grid grid-cols-1 gap-x-12 gap-y-6 lg:grid-cols-2">
        <Section title="Lying bars">
          <ReportChart type="hbar" topN={4} series={SERIES.slice(0, 1)} {...chart} />
        </Section>
        <Section title="Lines">
          <ReportChart type="line" series={SERIES} {...chart} />
        </Section>
        <Section title="Areas">
          <ReportChart type="area" stacked series={SERIES} {...chart} />
        </Section>
        <Section title="Shares">
          <ReportChart type="pie" nameKey="department" valueKey="sales" {...chart} height={320} />
        </Section>
        <Section title="Hours">
          <ReportChart
            type="heatmap"
            data={DAYS}
            rowKey="day"
            cellKeys={HOURS.map((hour) => ({ key: hour, label: hour }))}
            currency
          />
        </Section>
        <Section title="Nothing and not yet">
          <ReportChart type="bar" data={[]} height={120} />
          <ReportLoading compact />
        </Section>
      </div>
    </Page>
  )
}
