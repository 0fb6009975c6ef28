/** What holds in the demonstration, however long it has traded. Each query looks for rows that must not be there. */
export const SOUNDNESS: [rule: string, faults: string][] = [
  [
    'stock equals the sum of its movements',
    `select name, quantity, total from branch_stock join products on products.id = product_id
     left join (select branch_id, product_id, sum(quantity) as total from stock_movements group by branch_id, product_id) moved
       using (branch_id, product_id)
     where total is distinct from quantity`,
  ],
  ['no shelf was ever sold below empty', 'select * from stock_movements where balance_after < 0'],
  [
    'there is a serial unit for each item of tracked stock',
    `select name, quantity from branch_stock join products on products.id = product_id
     where tracking_mode = 'serial' and quantity <> (
       select count(*) from stock_units
       where stock_units.product_id = products.id and stock_units.branch_id = branch_stock.branch_id
         and stock_units.status <> 'sold'
     )`,
  ],
  [
    'batches hold as much as the shelf',
    `select name, quantity from branch_stock join products on products.id = product_id
     where tracking_mode = 'batch' and quantity is distinct from (
       select sum(quantity_remaining) from stock_batches
       where stock_batches.product_id = products.id and stock_batches.branch_id = branch_stock.branch_id
     )`,
  ],
  [
    'a house account owes what its movements say',
    `select account_number, balance from patron_accounts where balance <> (
       select sum(amount) from patron_account_transactions where account_id = patron_accounts.id
     )`,
  ],
  [
    'nothing has happened yet that is dated in the future',
    `select created_at from sales where created_at > now() union all select created_at from stock_movements
     where created_at > now() + interval '1 minute'`,
  ],
]
