/*
 * Maps each method and path to the route that answers it. A key is the method in capitals, one
 * space and the path, and a lookup has to spell it the same.
 */
import listStores from './listStores'
import readPolicies from './readPolicies'
import readVoucher from './readVoucher'
import requestCode from './requestCode'
import resolveRegistration from './resolveRegistration'
import type { Route } from './route'
import updateMember from './updateMember'
import verifyCode from './verifyCode'

export const ROUTES: Record<string, Route> = {
  'GET /policies': readPolicies,
  'GET /registration/resolve': resolveRegistration,
  'GET /stores': listStores,
  'GET /voucher-links': readVoucher,
  'PATCH /me': updateMember,
  'POST /auth/otp/request': requestCode,
  'POST /auth/otp/verify': verifyCode,
}
