import { z } from 'zod'
import { southAfricanMobile } from '../../../src/shared/phone'
import { textCode } from '../codes/textedCodes'
import { countCode, purposeOf } from './memberCodes'
import { openProgramme } from './programme'
import { noteReviewRequest } from './reviewCredential'
import { refusal, route } from './route'

/** The answer is the same for members and strangers: it tells nobody whose number is known here. */
export default route({
  fields: z.object({ tenant: z.string(), mobileNumber: z.string() }),
  async run(call) {
    const { sql, fields, address } = call
    const phone = southAfricanMobile(fields.mobileNumber)
    // Numbers abroad and those that cost extra would be called at the shop's expense.
    if (!phone) throw refusal(400, 'invalid_number', 'Enter a valid South African mobile number')
    const { tenantId } = await openProgramme(sql, fields.tenant)
    const challengeId = await countCode(sql, { phone, address, tenant_id: tenantId })
    if (!(await noteReviewRequest(sql, tenantId, phone))) {
      await textCode(call, purposeOf(tenantId, phone), phone, tenantId)
    }
    return { challengeId }
  },
})
