import { Notice } from '@/components/ui/Notice'
import type { TransactionRecord } from '@/types/transaction'

import { Fact, Facts } from './facts'

/** What it takes to look the payment up with its gateway, or to give the money back. */
export const NoSale = ({ payment }: { payment: TransactionRecord }) => (
  <>
    <Notice tone="warning" text="This payment is not counted in any total." />
    <Facts>
      <Fact label="Reference" value={payment.reference} />
      {payment.mobile_no ? <Fact label="Mobile Number" value={payment.mobile_no} /> : null}
      {payment.response_desc ? <Fact label="Response" value={payment.response_desc} /> : null}
    </Facts>
  </>
)
