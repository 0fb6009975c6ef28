import { z } from 'zod'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'

const input = z.object({
  branch_id: z.uuid(),
  action: z.enum(['list', 'add_all', 'set_visible']),
  product_id: z.uuid().optional(),
  is_visible: z.boolean().optional(),
})

/** A product of the branch, and whether members find it in the app. */
interface AppMenuItem {
  product_id: string
  name: string
  /** What the app calls it instead. */
  online_name: string | null
  category: string | null
  /** What the till asks, VAT included. Null where the branch's listing has no price. */
  price: number | null
  branch_available: boolean
  /** False for what tills hide with its department, such as what the kitchen cooks with. */
  on_till_menu: boolean
  in_catalogue: boolean
  is_visible: boolean
  /** What the app asks about it, as the till does. */
  modifier_groups: string[]
}

type Reply = { ok: true; items?: AppMenuItem[]; added?: number }

/** The branch's listings, of products that are on sale at all. */
const LISTED = `listed as (
  select product.id, product.name, product.category, listing.is_available,
    coalesce(department.is_active and department.show_on_pos, true) as on_till_menu,
    case when listing.price > 0
      then internal.till_price(retail_incl, base_price, vat_type, listing.price)
    end as price
  from branch_products listing
  join products product on product.id = listing.product_id
  left join department_groups department on department.id = product.department_group_id
  where listing.branch_id = $1 and product.is_active
)`

/** Which of a branch's products the members' app offers. */
export default serverFunction({
  access: 'signed-in',
  input,
  async run(call): Promise<Reply> {
    const { branch_id, action } = call.input
    if (action === 'list') {
      await demand(call, `access.branches('member')`, 'You have no right to see this branch.')
      return { ok: true, items: await readItems(call) }
    }
    await demand(
      call,
      `access.branches('admin', '{manage_branches}')`,
      'You need the Manage Branches permission to change the app menu.',
    )
    if (action === 'add_all') {
      const { rows } = await call.sql.query(
        `with ${LISTED}
         insert into internal.app_menu (branch_id, product_id)
         select $1, id from listed where on_till_menu and is_available and price is not null
         on conflict do nothing returning 1`,
        [branch_id],
      )
      return { ok: true, added: rows.length }
    }
    await setVisible(call)
    return { ok: true }
  },
})

type Call = FunctionCall<z.output<typeof input>>

async function demand({ sql, input }: Call, branches: string, refusal: string): Promise<void> {
  const { rows } = await sql.query<{ may: boolean }>(`select $1 = any (${branches}) as may`, [
    input.branch_id,
  ])
  if (!rows[0]?.may) throw new Refusal(refusal, {}, 403)
}

async function readItems({ sql, input }: Call): Promise<AppMenuItem[]> {
  // Looked up row by row: of 10,000 new rows the planner thinks that they are one, and would join each with all.
  const here = 'from internal.app_menu where branch_id = $1 and product_id = listed.id'
  const { rows } = await sql.query<AppMenuItem>(
    `with ${LISTED}
     select id as product_id, name, (select nullif(trim(online_name), '') ${here}) as online_name, category,
       price::float, is_available as branch_available, on_till_menu, exists (select ${here}) as in_catalogue,
       coalesce((select is_visible ${here}), false) as is_visible,
       array(
         select g.name from product_modifier_groups link
         join modifier_groups g on g.id = link.modifier_group_id and g.is_active
         left join branch_modifier_groups at_branch on at_branch.modifier_group_id = g.id and at_branch.branch_id = $1
         where link.product_id = listed.id and at_branch.is_enabled is not false
         order by g.name
       ) as modifier_groups
     from listed order by name, id`,
    [input.branch_id],
  )
  return rows
}

async function setVisible({ sql, input }: Call): Promise<void> {
  const { branch_id, product_id, is_visible } = input
  if (!product_id || is_visible === undefined) throw new Refusal('Choose a product.', {}, 400)
  const { rows } = await sql.query(
    `with ${LISTED}
     insert into internal.app_menu (branch_id, product_id, is_visible)
     select $1, id, $3 from listed where id = $2 and (not $3 or is_available and price is not null)
     on conflict (branch_id, product_id) do update set is_visible = excluded.is_visible returning 1`,
    [branch_id, product_id, is_visible],
  )
  if (rows[0]) return
  throw new Refusal('Only products that are available at this branch and have a branch price can go live.')
}
