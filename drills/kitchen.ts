/*
 * Gives the dishes of one company recipes that can change while tills sell, then lists the sales
 * whose stock movements differ from what the recipes asked for. A database trigger notes the
 * needed goods when a sale is completed; `openKitchen` adds it once to a database, then stocks the
 * ingredients and writes the recipes. The returned `steps` are for the time of selling, `dayAfter`
 * for when it is over, and `wrongSales` for the verdict.
 */
import type { Backend } from '../backend/testing'
import type { Random } from './random'

/*
 * What tills sell is cooked by recipes that change meanwhile. A notebook beside the stock writes down what each sale needed
 * by the recipes of that moment, in its own sums.
 */

interface Dish {
  id: string
}

/**
 * The trigger runs in the transaction that completes the sale, so it reads the recipes as they
 * stand then, and the sale's items have to be there already. Three sources are added up for each
 * ingredient: the dish's own parts, the parts of its sauces one level deep, and the choices
 * picked. Parts are in grams and divided by 1000 to give kilograms, while a sauce's quantity is in
 * kilograms already.
 */
const NOTEBOOK = `
  create table internal.drilled_goods (sale_id uuid, product_id uuid, quantity numeric);
  create function internal.note_drilled_goods() returns trigger language plpgsql security definer as $$ begin
    insert into internal.drilled_goods
    select new.id, needed.id, sum(needed.quantity)
    from sale_items item
    cross join lateral (
      select part.component_id as id, item.quantity * part.quantity / 1000 as quantity
      from recipe_items part where part.product_id = item.product_id and not is_sub_recipe
      union all
      select part.component_id, item.quantity * sauce.quantity * part.quantity / 1000
      from recipe_items sauce join recipe_items part on part.product_id = sauce.component_id
      where sauce.product_id = item.product_id and sauce.is_sub_recipe
      union all
      select choice.stock_item_id, item.quantity * picked.quantity * choice.stock_qty_per_unit
      from sale_modifiers picked join modifier_items choice on choice.id = picked.modifier_item_id
      where picked.sale_item_id = item.id
    ) needed
    where item.sale_id = new.id
    group by needed.id;
    return null;
  end $$;
  create trigger note_drilled_goods after update of order_status on sales
    for each row when (new.order_status = 'completed' and old.order_status <> 'completed')
    execute function internal.note_drilled_goods();`

/** All dishes share a sauce, and the till may ask for sugar with each. */
export async function openKitchen(
  { context: { db } }: Backend,
  tenantId: string,
  dishes: Dish[],
  random: Random,
) {
  const rows = async <Row>(text: string, ...params: unknown[]) => (await db.query<Row>(text, params)).rows
  // The query gives one row without columns if the table is there and no row if it isn't, so a
  // second company in the same database doesn't create it again.
  const [isOpen] = await rows(`select where to_regclass('internal.drilled_goods') is not null`)
  if (!isOpen) await db.exec(NOTEBOOK)

  const stocked = (name: string) =>
    rows<Dish>(
      `insert into products (customer_id, name, sku, sold_unit, product_type) values ($1, $2, $2, 'kg', 'ingredient')
       returning id`,
      tenantId,
      name,
    ).then(([product]) => product!.id)
  const [flour, tomatoes, sauce, sugar] = [
    await stocked('Flour'),
    await stocked('Tomatoes'),
    await stocked('Sauce'),
    await stocked('Sugar'),
  ]
  const grams = () => 10 + random.upTo(500)
  // A kilogram of sauce takes 1200 g of tomatoes, and a dish takes 100 g of flour and 0.04 kg of
  // sauce. Two dishes thus need 0.2 kg of flour and 2 × 0.04 × 1.2 = 0.096 kg of tomatoes; the
  // sauce itself isn't noted.
  await rows(
    `insert into recipe_items (product_id, component_id, quantity, unit, is_sub_recipe)
     select $3::uuid, $2::uuid, 1200, 'g', false
     union all select id, $1, 100, 'g', false from unnest($4::uuid[]) id
     union all select id, $3, 0.04, 'kg', true from unnest($4::uuid[]) id`,
    flour,
    tomatoes,
    sauce,
    dishes.map(({ id }) => id),
  )
  const [group] = await rows<Dish>(
    `insert into modifier_groups (tenant_id, name) values ($1, 'Sugar') returning id`,
    tenantId,
  )
  const addChoice = () =>
    rows(
      `insert into modifier_items (group_id, name, stock_item_id, stock_qty_per_unit) values ($1, 'Spoon', $2, $3)`,
      group!.id,
      sugar,
      grams() / 1000,
    )
  await addChoice()
  await rows(
    'insert into product_modifier_groups (product_id, modifier_group_id) select unnest($1::uuid[]), $2',
    dishes.map(({ id }) => id),
    group!.id,
  )

  // Sorting by a hash of the id and a drawn number lets each number pick another completed sale.
  // With none completed yet this is null, and the step changes nothing.
  const oldSale = `(select s.id from sales s join branches b on b.id = s.branch_id
    where b.customer_id = $1 and s.order_status = 'completed' order by hashtext(s.id::text || $2) limit 1)`
  const onOldSale = (change: string) => rows(change, tenantId, String(random.upTo(1000)))
  const steps = {
    recipe: () =>
      rows(
        'update recipe_items set quantity = $2 where product_id = $1 and not is_sub_recipe',
        random.pick([sauce, ...dishes.map(({ id }) => id)]),
        grams(),
      ),
    async choice() {
      await rows('delete from modifier_items where group_id = $1', group!.id)
      await addChoice()
    },
    // Touches only the discount, so the goods that the sale has taken must stay as they were.
    correction: () => onOldSale(`update sale_items set discount_amount = 0.01 where sale_id = ${oldSale}`),
    void: () => onOldSale(`update sales set payment_status = 'voided' where id = ${oldSale}`),
    // A voided sale yields no refund row and so no lines. The notebook isn't lowered by a refund,
    // so `wrongSales` still expects the full amount as taken by the sale.
    refund: () =>
      onOldSale(
        `with refund as (
             insert into refunds (tenant_id, branch_id, original_sale_id)
             select $1, branch_id, id from sales where id = ${oldSale} and payment_status <> 'voided' returning *)
           insert into refund_lines (refund_id, sale_item_id, product_id, quantity)
           select refund.id, item.id, product_id, quantity from refund join sale_items item on sale_id = original_sale_id`,
      ),
  }
  // `wrongSales` joins notes and movements in full, so goods on one side only appear with 0 on the
  // other. A voided sale has to come to 0: 0.2 needed passes with 0 taken, and is listed with 0.2
  // taken. The margin of 0.0001 lets rounding through.
  return {
    steps,
    /** All has been sold by then, and people look through their papers. */
    async dayAfter() {
      await steps.recipe()
      await steps.choice()
      for (let deed = 0; deed < 10; deed++) {
        await random.pick([steps.recipe, steps.correction, steps.correction, steps.refund, steps.void])()
      }
    },
    /** Sales that have taken anything else than they needed when they were booked, or kept something after a void. */
    wrongSales: () =>
      rows(
        `select s.payment_status, p.name, coalesce(needed, 0)::float8 as needed, coalesce(taken, 0)::float8 as taken
         from (select sale_id, product_id, sum(quantity) as needed from internal.drilled_goods group by 1, 2) notebook
         full join (
           select reference_id as sale_id, product_id, -sum(quantity) as taken
           from stock_movements where reference_type = 'sale' group by 1, 2) shelf using (sale_id, product_id)
         join sales s on s.id = sale_id join branches b on b.id = s.branch_id join products p on p.id = product_id
         where b.customer_id = $1
           and abs(case when s.payment_status = 'voided' then 0 else coalesce(needed, 0) end - coalesce(taken, 0)) > 0.0001`,
        tenantId,
      ),
  }
}
