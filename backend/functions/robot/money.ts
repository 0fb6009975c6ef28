export const rand = (amount: number) => `R${amount.toFixed(2)}`

export const cents = (amount: number) => Math.round(amount * 100) / 100
