/*
 * Holds fixed example data for a receipt, a pay-out, a wallet payment and a voucher, which the
 * slip page turns into pictures. Accents, curly quotes and dashes are there on purpose to exercise
 * characters outside ASCII. The receipt's sums agree and must be changed together: the items come
 * to 769.97, less 24 discount is 745.97, of which 97.30 is VAT at 15% and 648.67 the subtotal
 * before it. With the tip of 20, 765.97 is due, so 800 in cash gives 34.03 change.
 */
import logo from '@/core/site/images/tillora-logo.svg'
import type { ReceiptData } from '@/sale/receiptData'
import type { PayoutSlipData } from '../slips/payoutSlip'
import type { VoucherSlipData } from '../slips/voucherSlip'
import type { WalletApprovalSlipData } from '../slips/walletSlip'

/** A receipt that has everything a receipt can have, as people write it. */
export const FULL_RECEIPT: ReceiptData = {
  businessName: 'Café Zoë’s Bistro',
  businessAddress: '12 Bree Street, Cape Town, 8001',
  businessPhone: '021 555 0142',
  businessEmail: 'hello@cafezoe.co.za',
  taxNumber: '4010203040',
  registrationNumber: '2019/123456/07',
  headerText: 'Winter menu now on',
  footerText: 'Dankie – tot siens!\nWe’ll see you soon, à bientôt',
  logoUrl: logo,
  receiptNumber: 'POS1-20270101-0042',
  orderNumber: 'ORD-270101-0042',
  date: new Date(2027, 0, 1, 13, 5),
  items: [
    { name: 'Flat white', variant: 'Large', quantity: 2, unitPrice: 38, subtotal: 76 },
    {
      name: 'Free-range chicken burger with extra halloumi and sweet potato chips',
      quantity: 1,
      unitPrice: 149.5,
      subtotal: 149.5,
    },
    { name: 'Beef mince, lean', quantity: 0.35, unitPrice: 129.9, subtotal: 45.47 },
    {
      name: 'Kettle',
      quantity: 1,
      unitPrice: 499,
      subtotal: 499,
      barcode: '6001007162474',
      serials: ['KTL-0098812'],
    },
  ],
  subtotal: 648.67,
  vatRate: 15,
  vatAmount: 97.3,
  discountAmount: 24,
  tipAmount: 20,
  total: 745.97,
  paymentMethod: 'cash',
  cashTendered: 800,
  changeGiven: 34.03,
  loyaltyMember: {
    name: 'Thandi Nkosi',
    phone: '0821234567',
    tier: 'gold',
    pointsEarned: 74,
    pointsBalance: 1312,
  },
  loyaltyJoinUrl: 'https://tillora.example/join/cafe-zoe',
  showBarcode: true,
  showQRCode: true,
}

/**
 * The reason is 48 characters long, so it can't fit on one line at 32 or 42 columns. Months count
 * from zero in Date, which makes this 1 January 2027 in the device's own time zone.
 */
export const PAYOUT: PayoutSlipData = {
  businessName: 'Café Zoë',
  branchName: 'Bree Street',
  terminalName: 'POS1',
  cashier: 'Élodie',
  kind: 'banking',
  amount: 1500,
  reason: 'Friday’s banking – more than one drop could hold',
  bankingDestination: 'Main account',
  bagNumber: 'B-1042',
  payoutId: 'a1b2c3d4-0000-4000-8000-000000000000',
  date: new Date(2027, 0, 1, 14, 7),
}

/**
 * The member's name takes 31 characters, nearly a whole line of 32 columns, so a label beside it
 * leaves no room. The balance is the one after payment: 300 less 85 is 215.
 */
export const WALLET_PAYMENT: WalletApprovalSlipData = {
  businessName: 'Café Zoë',
  terminalName: 'POS1',
  cashier: 'Élodie',
  memberName: 'Thandi Nkosi-van der Westhuizen',
  memberPhone: '0821234567',
  amount: 85,
  balanceAfter: 215,
  authorizationId: 'a1b2c3d4-0000-4000-8000-000000000000',
  transactionId: 'b1b2c3d4-0000-4000-8000-000000000000',
  orderNumber: 'ORD-270101-0042',
  date: new Date(2027, 0, 1, 14, 7),
  copy: 'MERCHANT COPY',
}

/**
 * The slip page also spreads this into a voucher of the kind 'remainder', so a change here shows
 * on both.
 */
export const VOUCHER: VoucherSlipData = {
  kind: 'refund',
  businessName: 'Café Zoë',
  branchName: 'Bree Street',
  phone: '021 555 0142',
  address: '12 Bree Street, Cape Town, 8001',
  code: 'VCH-9F3A07C4D21B',
  amount: 70,
  customerName: 'Thandi Nkosi',
  date: new Date(2027, 0, 1, 14, 7),
}
