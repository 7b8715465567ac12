import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import type { StockAdjustmentType } from '@/types/stock'

import { Reasons } from './sheets/Reasons'
import { type StockSheetProps, toStockAdjustment } from './stock-adjustment'

interface ManageStockModalProps extends StockSheetProps {
  onAdjustStock: (type: StockAdjustmentType) => void
}

/** Picks a reason, or counts the stock to 0. Mounted only while it is open. */
export function ManageStockModal({ onAdjustStock, onAdjusted, onClose, ...subject }: ManageStockModalProps) {
  const [isSoldOut, setSoldOut] = useState(false)

  function done() {
    if (isSoldOut) onAdjusted(toStockAdjustment(subject, 'recount', 0, new Date()))
    onClose()
  }

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title="Manage stock"
      onClose={onClose}
      footer={<Button label="Done" onPress={done} />}
    >
      <Page>
        <Section rows>
          <SwitchRow
            title="Mark as sold out"
            subtitle="This will make the stock level 0 and the item will be marked as sold out."
            value={isSoldOut}
            onChange={setSoldOut}
          />
        </Section>
        <Reasons title="Select a reason" onPick={onAdjustStock} />
      </Page>
    </CenteredModalSheet>
  )
}
