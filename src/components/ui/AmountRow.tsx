import { Label } from './Label'
import { Row } from './layout'

/** A line of a sum. The label gives way to the amount. */
export function AmountRow({ label, amount }: { label: string; amount: string }) {
  return (
    <Row>
      <Label fill>{label}</Label>
      <Label kind="strong" figure>
        {amount}
      </Label>
    </Row>
  )
}
