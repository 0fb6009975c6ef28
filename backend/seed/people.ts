/*
 * Holds the list of demonstration people and writes them to the database. Those who signed up get
 * a login account as well as a profile; those with only a till code get no row in auth.users. Each
 * id is derived from the e-mail address, and that one id ties together the profile, role,
 * assignment and permissions. Profiles must be inserted before marketing consent is recorded,
 * since that step updates them. Other seeds find staff through staffOf and depend on the order of
 * the list.
 */
import { ACCEPTED_DOCUMENTS } from '../../src/core/site/acceptedDocuments'
import type { Sql } from '../db/database'
import { recordAcceptances } from '../functions/legal/recordAcceptances'
import {
  DEMO_TENANT_ID,
  GUN_SHOP,
  GUN_SHOP_TENANT_ID,
  NEIGHBOUR_TENANT_ID,
  PADSTAL,
  RESTAURANT,
  type SeededBranch,
  SHOP,
} from './company'
import { DEMO_PASSWORD } from './password'
import { GRANTS, SUPERVISOR } from './permissions'
import { at, idOf, insertRows } from './rows'

/**
 * Tenant and branch together give a person's reach: both null for the platform, a tenant alone for
 * a whole company, both for one branch.
 */
export interface SeededPerson {
  id: string
  email: string
  name: string
  role: string
  /** Null for the operator of the platform. */
  tenantId: string | null
  /** Null for the whole company. */
  branch: SeededBranch | null
  /** What is entered at a till. */
  code: string | null
}

/**
 * The first argument decides the reach: a branch brings its own tenant along, a string is taken as
 * a tenant id without a branch, and null leaves both empty. Inside this function it hides the
 * imported at.
 */
function person(
  at: SeededBranch | string | null,
  account: string,
  name: string,
  role: string,
  code: string | null = null,
): SeededPerson {
  // A full address is kept and a bare account name gets the demonstration domain. As the id comes
  // from the result, renaming an account changes the id too, and two equal addresses would
  // collide.
  const email = account.includes('@') ? account : `${account}@demo.tillora.test`
  const branch = typeof at === 'string' ? null : at
  return {
    id: idOf('person', email),
    email,
    name,
    role,
    branch,
    tenantId: branch?.tenantId ?? (at as string),
    code,
  }
}

/**
 * The first entry has to stay the owner of the demonstration company, because the seeded pictures
 * are stored in the name of the first sign-in. A code may recur in another company, but within a
 * branch each is different.
 */
const SIGNED_UP: SeededPerson[] = [
  person(DEMO_TENANT_ID, 'owner', 'Naledi Khumalo', 'customer_admin', '4826'),
  person(RESTAURANT, 'manager', 'Lerato Dlamini', 'branch_manager', '7391'),
  person(SHOP, 'shop', 'Johan Botha', 'branch_manager', '6284'),
  person(RESTAURANT, 'staff', 'Ayanda Maseko', 'branch_user', '5163'),
  person(SHOP, 'cashier', 'Fatima Davids', 'cashier', '2715'),
  person(RESTAURANT, 'waiter', 'Sipho Ndlovu', 'waiter', '3842'),
  person(RESTAURANT, 'kitchen', 'Riaan Jacobs', 'kitchen_user', '8257'),
  person(SHOP, 'franchisee', 'Kagiso Molefe', 'franchisee_admin'),
  person(DEMO_TENANT_ID, 'region', 'Priya Naidoo', 'regional_manager'),
  person(DEMO_TENANT_ID, 'brand', 'Chanel Petersen', 'brand_manager'),
  person(DEMO_TENANT_ID, 'finance', 'Willem de Villiers', 'finance_manager'),
  person(DEMO_TENANT_ID, 'hradmin', 'Nomsa Sithole', 'hr_admin'),
  person(DEMO_TENANT_ID, 'hr', 'Tebogo Mahlangu', 'hr_manager'),
  person(NEIGHBOUR_TENANT_ID, 'padstal', 'Hannes Vorster', 'customer_admin', '4826'),
  person(GUN_SHOP_TENANT_ID, 'guns', 'Andries Fourie', 'customer_admin', '4826'),
  person(GUN_SHOP, 'gunsmanager', 'Mpho Ramaphala', 'branch_manager', '7391'),
  person(null, 'operator', 'Thandeka Mokoena', 'super_admin'),
  person(null, 'support', 'Pieter van Wyk', 'global_admin'),
]

/** They have no mailbox: the address only marks them as staff who sign in with their code. */
const CODE_ONLY: SeededPerson[] = [
  person(RESTAURANT, 'chantelle@staff.internal', 'Chantelle Adams', 'waiter', '4719'),
  person(RESTAURANT, 'themba@staff.internal', 'Themba Nkosi', 'waiter', '5382'),
  person(RESTAURANT, 'zanele@staff.internal', 'Zanele Mthembu', 'cashier', '6935'),
  person(RESTAURANT, 'luyanda@staff.internal', 'Luyanda Gqirana', 'kitchen_user', '9174'),
  person(SHOP, 'bongani@staff.internal', 'Bongani Zulu', 'cashier', '1864'),
  person(SHOP, 'ayesha@staff.internal', 'Ayesha Patel', 'cashier', '3527'),
  person(SHOP, 'kobus@staff.internal', 'Kobus Steyn', 'cashier', '7048'),
  person(PADSTAL, 'elna@staff.internal', 'Elna Marais', 'cashier', '2715'),
]

/**
 * Sign-ins come before code-only staff. The position sets the phone number and the place by which
 * payroll picks someone: place 0 among the shop's cashiers has a login, places 1 and 2 have only a
 * code.
 */
export const SEEDED_PEOPLE = [...SIGNED_UP, ...CODE_ONLY]

/** What `npm start` prints for whoever wants to sign in. */
export const SEEDED_SIGN_INS = SIGNED_UP.map((someone) => ({ ...someone, password: DEMO_PASSWORD }))

/**
 * Branches are compared by identity, so pass the constant from company and not a copy. People
 * without a branch are never found, the result keeps the order of the list whatever the order of
 * the roles, and no match gives an empty array.
 */
export const staffOf = (branch: SeededBranch, ...roles: string[]) =>
  SEEDED_PEOPLE.filter((someone) => someone.branch === branch && roles.includes(someone.role))

/** Numbers that no network gives out. */
const phoneOf = (index: number) => `+27600000${String(101 + index)}`

/** Both companies hold all that a new one has to set up, so nobody is led through it. */
const SET_UP = {
  add_product: true,
  add_staff: true,
  configure_payments: true,
  add_stock: true,
  make_first_sale: true,
  watch_setup_video: true,
}

export async function seedPeople(sql: Sql, passwordHash: string): Promise<void> {
  const joined = at(-200, '10:00')
  // Every login shares the one password hash that the caller hands in.
  await insertRows(
    sql,
    'auth.users',
    SIGNED_UP.map(({ id, email, name, role }) => ({
      id,
      email,
      encrypted_password: passwordHash,
      email_confirmed_at: joined,
      raw_user_meta_data: { full_name: name },
      created_at: joined,
      // Whoever runs a company has been there, or news would reach nobody.
      last_sign_in_at: role === 'customer_admin' ? joined : null,
    })),
  )
  // The index runs over both lists, so phone numbers end in 101 for the first person and 126 for
  // the last of the 26.
  await insertRows(
    sql,
    'profiles',
    SEEDED_PEOPLE.map(({ id, email, name, tenantId, branch, code }, index) => ({
      id,
      email,
      email_confirmed: true,
      full_name: name,
      customer_id: tenantId,
      branch_id: branch?.id ?? null,
      waiter_code: code,
      phone: phoneOf(index),
      // Else a till begins with a texted code.
      phone_mfa_verified_at: new Date().toISOString(),
      created_at: joined,
    })),
  )
  // Those who signed their company up. The others were invited, and have accepted nothing.
  for (const { id } of SEEDED_PEOPLE.filter(({ role }) => role === 'customer_admin')) {
    await recordAcceptances(sql, {
      userId: id,
      at: joined,
      address: '203.0.113.7',
      userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/138.0.0.0 Safari/537.36',
    })
    // Takes the version from the same constant as the site, so the consent belongs to the current
    // text. Without the profile row this would change nothing and raise no error.
    await sql.query(
      `update profiles set marketing_consent = true, marketing_consent_version = $2 where id = $1`,
      [id, ACCEPTED_DOCUMENTS.marketing.version],
    )
  }
  await insertRows(
    sql,
    'user_roles',
    SEEDED_PEOPLE.map(({ id, role }) => ({ user_id: id, role })),
  )
  // Leaves out the two platform accounts: they have a role, but no company to be assigned to or to
  // hold permissions in.
  const employed = SEEDED_PEOPLE.filter(({ tenantId }) => tenantId)
  await insertRows(
    sql,
    'user_assignments',
    employed.map(({ id, tenantId, branch }) => ({
      user_id: id,
      customer_id: tenantId,
      branch_id: branch?.id ?? null,
    })),
  )
  // One row for each person and permission, within the same company and branch as the assignment.
  // A kitchen user gets three rows; a role without an entry in GRANTS, such as customer_admin,
  // gets none.
  await insertRows(
    sql,
    'user_permissions',
    employed.flatMap(({ id, role, tenantId, branch }) =>
      (GRANTS[role] ?? []).map((permission) => ({
        user_id: id,
        permission,
        customer_id: tenantId,
        branch_id: branch?.id ?? null,
      })),
    ),
  )
  await insertRows(
    sql,
    'signup_onboarding_checklist',
    employed
      .filter(({ role }) => role === 'customer_admin')
      .map(({ id, tenantId }) => ({ user_id: id, tenant_id: tenantId, ...SET_UP, completed_at: joined })),
  )
  // Neither of the two added permissions is in SUPERVISOR, so the list holds no name twice.
  await insertRows(sql, 'permission_templates', [
    {
      tenant_id: DEMO_TENANT_ID,
      name: 'Shift leader',
      description: 'Runs a shift while the manager is away',
      permissions: [...SUPERVISOR, 'open_drawer_anytime', 'pay_outs'],
    },
  ])
}
