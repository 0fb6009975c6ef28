/**
 * Posts the payment fields to the given address through a hidden form, so that the tab itself
 * leaves the application.
 */
export interface PaymentPage {
  payment_url: string
  payment_data: Record<string, string | number>
}

/** Takes the browser to the page of the payment company. */
export function openPaymentPage({ payment_url, payment_data }: PaymentPage): void {
  const form = document.createElement('form')
  form.method = 'POST'
  form.action = payment_url
  form.target = '_self'
  for (const [name, value] of Object.entries(payment_data)) {
    const field = document.createElement('input')
    Object.assign(field, { type: 'hidden', name, value: String(value) })
    form.append(field)
  }
  // A form outside the document isn't submitted, so it is attached first.
  document.body.append(form)
  form.submit()
}
