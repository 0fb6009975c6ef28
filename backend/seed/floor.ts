import type { Sql } from '../db/database'
import { stationIdOf } from './catalogue'
import { RESTAURANT, SHOP } from './company'
import { idOf, insertRows, type Row } from './rows'

const PLAN = idOf('floor', 'Ground floor')
const PATIO = idOf('floor', 'Patio')
const sectionIdOf = (name: string) => idOf('section', name)

type Table = [
  number: string,
  section: string,
  capacity: number,
  shape: 'square' | 'round' | 'rectangle',
  x: number,
  y: number,
]

const TABLES: Table[] = [
  ['1', 'Window', 2, 'square', 60, 60],
  ['2', 'Window', 2, 'square', 60, 180],
  ['3', 'Window', 4, 'square', 60, 300],
  ['4', 'Window', 4, 'square', 60, 420],
  ['5', 'Main floor', 4, 'round', 240, 100],
  ['6', 'Main floor', 4, 'round', 240, 240],
  ['7', 'Main floor', 6, 'rectangle', 240, 400],
  ['8', 'Main floor', 4, 'round', 420, 100],
  ['9', 'Main floor', 4, 'round', 420, 240],
  ['10', 'Main floor', 8, 'rectangle', 420, 400],
  ['P1', 'Patio', 4, 'round', 100, 100],
  ['P2', 'Patio', 4, 'round', 260, 100],
  ['P3', 'Patio', 4, 'round', 420, 100],
  ['P4', 'Patio', 6, 'rectangle', 100, 300],
  ['P5', 'Patio', 6, 'rectangle', 320, 300],
]

type Fixture = [floor: string, type: string, x: number, y: number, width: number, height: number]

const FIXTURES: Fixture[] = [
  [PLAN, 'wall_h', 20, 20, 760, 10],
  [PLAN, 'wall_v', 20, 20, 10, 560],
  [PLAN, 'door', 380, 560, 50, 14],
  [PLAN, 'host_stand', 460, 520, 32, 32],
  [PLAN, 'bar', 600, 80, 140, 28],
  [PLAN, 'kitchen', 620, 240, 120, 80],
  [PLAN, 'toilet', 720, 480, 36, 44],
  [PLAN, 'plant_large', 560, 500, 40, 40],
  [PATIO, 'tree', 620, 80, 44, 44],
  [PATIO, 'sofa', 600, 300, 80, 36],
]

export async function seedFloor(sql: Sql): Promise<void> {
  await insertRows(sql, 'floor_plans', [
    { id: PLAN, branch_id: RESTAURANT.id, name: 'Ground floor', floor_level: 0 },
    { id: PATIO, branch_id: RESTAURANT.id, name: 'Patio', floor_level: 1 },
  ])
  const section = (name: string, floor: string, color: string) => ({
    id: sectionIdOf(name),
    branch_id: RESTAURANT.id,
    floor_plan_id: floor,
    name,
    color,
  })
  await insertRows(sql, 'floor_sections', [
    section('Window', PLAN, '#3b82f6'),
    section('Main floor', PLAN, '#10b981'),
    section('Patio', PATIO, '#d97706'),
  ])
  await insertRows(
    sql,
    'pos_tables',
    TABLES.map(([table_number, name, capacity, shape, pos_x, pos_y]) => ({
      id: idOf('table', table_number),
      branch_id: RESTAURANT.id,
      floor_plan_id: name === 'Patio' ? PATIO : PLAN,
      section_id: sectionIdOf(name),
      floor_section: name,
      table_number,
      capacity,
      shape,
      pos_x,
      pos_y,
      width: shape === 'rectangle' ? 140 : 80,
    })),
  )
  await insertRows(
    sql,
    'floor_fixtures',
    FIXTURES.map(([floor_plan_id, fixture_type, pos_x, pos_y, width, height]) => ({
      branch_id: RESTAURANT.id,
      floor_plan_id,
      fixture_type,
      pos_x,
      pos_y,
      width,
      height,
    })),
  )

  const station = (name: string, station_type: string, display_order: number) => ({
    id: stationIdOf(name),
    branch_id: RESTAURANT.id,
    name,
    station_type,
    display_order,
  })
  await insertRows(sql, 'kitchen_stations', [
    station('Hot kitchen', 'hot', 0),
    station('Cold kitchen', 'cold', 1),
    station('Bar', 'bar', 2),
  ])
  const printers: Row[] = [
    {
      branch_id: RESTAURANT.id,
      name: 'Front desk slip',
      printer_type: 'thermal_slip',
      connection_type: 'browser',
    },
    // Switched off until there is a printer: every order would raise an alarm. Without a station it prints for those
    // that have no printer of their own.
    {
      branch_id: RESTAURANT.id,
      name: 'Kitchen',
      printer_type: 'kitchen',
      connection_type: 'browser',
      is_active: false,
    },
    {
      branch_id: RESTAURANT.id,
      name: 'Bar',
      printer_type: 'bar',
      connection_type: 'browser',
      assigned_station_id: stationIdOf('Bar'),
      is_active: false,
    },
    { branch_id: SHOP.id, name: 'Till slip', printer_type: 'thermal_slip', connection_type: 'browser' },
  ]
  await insertRows(sql, 'branch_printers', printers)
}
