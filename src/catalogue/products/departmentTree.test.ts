/*
 * Checks inDepartment on a chain three deep: no id keeps even the product without a department,
 * "drinks" reaches "red" two levels down, and "wine" finds it though no product stands in "wine"
 * itself.
 */
import { expect, it } from 'vitest'
import { inDepartment } from './departmentTree'

const department = (id: string, parent_id: string | null) => ({ id, name: id, parent_id })
const TREE = [department('drinks', null), department('wine', 'drinks'), department('red', 'wine')]
const PRODUCTS = ['drinks', 'red', 'food', null].map((department_group_id) => ({ department_group_id }))

it.each([
  ['', ['drinks', 'red', 'food', null]],
  ['drinks', ['drinks', 'red']],
  ['wine', ['red']],
])('finds what stands in "%s" or anywhere below it', (id, expected) => {
  const found = inDepartment(PRODUCTS, TREE, id).map((product) => product.department_group_id)
  expect(found).toEqual(expected)
})
