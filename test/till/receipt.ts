type Tax = 'addedTax' | 'includedTax'

interface Sale {
  amount: number
  lines: readonly Record<Tax, number>[]
  /** As it is printed. */
  receipt?: string
}

/** What a customer finds wrong who adds up the receipt of a sale. Amounts in cents. */
export function auditReceipt({ receipt = '', amount, lines }: Sale): string[] {
  const rows = [...receipt.matchAll(/^\[L\](?:<b>)?(.*\S) +(-?)[^\d\s]*([\d,.]+)(?:<\/b>)?$/gm)]
  const printed = (label: RegExp) =>
    rows
      .filter(([, name]) => label.test(name!))
      .reduce(
        (sum, [, , sign, digits]) => sum + Math.round(Number(sign + digits!.replace(/,/g, '')) * 100),
        0,
      )
  const booked = (tax: Tax) => lines.reduce((sum, line) => sum + line[tax], 0)

  const sums = [
    ['subtotal', printed(/^Sub Total/), printed(/^[\d.]+x /) - printed(/^ {4}Discount/)],
    ['total', printed(/^Total/), printed(/^(Sub Total|Discount Total|Rounding)|\(Exclusive\)/)],
    ['total', printed(/^Total/), amount],
    ['tax on top', printed(/\(Exclusive\)/), booked('addedTax')],
    ['tax inside', printed(/\(Inclusive\)/), booked('includedTax')],
  ] as const
  return sums.flatMap(([name, seen, right]) =>
    seen === right ? [] : `WRONG RECEIPT: ${name} ${seen / 100} in place of ${right / 100}.\n${receipt}`,
  )
}
