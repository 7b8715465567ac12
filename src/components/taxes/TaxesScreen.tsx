/*
 * Shows the taxes as cards and opens one form for both making and editing them. The query delivers
 * taxes and item links side by side; each row is joined with its links into form values, which
 * feed the card and, on Edit, the form. Creating, editing and deactivating all ask for the right
 * to update the settings first.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Screen } from '@/components/ui/screen/Screen'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useArchiveTax, useTaxes } from '@/hooks/queries/useTaxes'
import { handleBack } from '@/services/domain/app-functions'

import { NEW_TAX, type TaxFormValues, toTaxForm } from './tax-form'
import { TaxFormModal } from './TaxFormModal'

export function TaxesScreen() {
  const query = useTaxes()
  const archive = useArchiveTax()
  const may = usePermissionGuard('settings')
  // Null means that the form is closed. NEW_TAX opens it empty, and the values of a card open it
  // for that tax.
  const [edited, setEdited] = useState<TaxFormValues | null>(null)
  // Until the query has data, `taxes` is undefined and `links` an empty list.
  const { taxes, links = [] } = query.data ?? {}
  const itemIdsOf = (taxId: string) =>
    links.filter((link) => link.tax_id === taxId).map((link) => link.item_id)

  return (
    <Screen
      title="Taxes"
      onBack={handleBack}
      actions={
        <Button compact icon="add" label="Create" onPress={() => may('update') && setEdited(NEW_TAX)} />
      }
    >
      <QueryList
        query={query}
        rows={taxes}
        keyOf={({ id }) => id}
        look="cards"
        failedTitle="Failed to load taxes."
        empty={{ iconName: 'receipt-outline', title: 'No taxes created yet.' }}
        renderRow={(row) => {
          // Built on each render from the current row and links, so Edit opens with what the card
          // shows.
          const tax = toTaxForm(row, itemIdsOf(row.id))
          return (
            <TaxCard
              tax={tax}
              onEdit={() => may('update') && setEdited(tax)}
              onDeactivate={() => may('update') && archive.mutateAsync(row.id)}
            />
          )
        }}
      />
      {edited && <TaxFormModal initial={edited} onClose={() => setEdited(null)} />}
    </Screen>
  )
}

interface TaxCardProps {
  tax: TaxFormValues
  /**
   * The result is ignored. `unknown` admits the guarded calls above, which may yield false,
   * nothing or a promise.
   */
  onEdit: () => unknown
  onDeactivate: () => unknown
}

function TaxCard({
  tax: { name, rate, collectionMethod, applyToAll, itemIds },
  onEdit,
  onDeactivate,
}: TaxCardProps) {
  // Any method other than 'inclusive' is labelled Additive.
  const method = collectionMethod === 'inclusive' ? 'Inclusive' : 'Additive'
  return (
    <Card gap="sm">
      <Row>
        <Label kind="heading" fill>
          {name}
        </Label>
        <Label kind="heading" figure>{`${rate}%`}</Label>
      </Row>
      <Row gap="sm">
        <Label
          tone="muted"
          fill
        >{`${method} · ${applyToAll ? 'All items' : `${itemIds.length} items`}`}</Label>
        <Button compact variant="secondary" label="Edit" onPress={onEdit} />
        <Button compact variant="danger" label="Deactivate" onPress={onDeactivate} />
      </Row>
    </Card>
  )
}
